import { z } from 'zod'
import { agentTool } from '../host-tools/agent-tool.ts'

export const completeSetup = agentTool({
  name: 'complete_setup',
  description:
    'Say that you know the company well enough: call it once the company profile is written and the founder agrees with it.',
  kinds: ['setup'],
  input: z.object({}),
  run({ services: { store }, touch, conversation: { id, workspace_id: workspaceId } }) {
    const at = store.now().toISOString()
    store.run(
      'UPDATE conversations SET intake_completed_at = ifnull(intake_completed_at, ?) WHERE id = ?',
      at,
      id,
    )
    store.run(
      'UPDATE workspaces SET setup_completed_at = ifnull(setup_completed_at, ?) WHERE id = ?',
      at,
      workspaceId,
    )
    touch({ workspaceId, entity: 'workspace', id: workspaceId })
  },
})
