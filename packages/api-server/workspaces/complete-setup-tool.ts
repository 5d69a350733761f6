import { z } from 'zod'
import { agentTool } from '../host-tools/agent-tool.ts'
import { completeWorkspaceSetup } from './finish-setup.ts'

export const completeSetup = agentTool({
  name: 'complete_setup',
  description:
    'Say that you know the company well enough: call it once the company profile is written and the founder agrees with it.',
  input: z.object({}),
  run({ services: { store }, touch, conversation }) {
    completeWorkspaceSetup(store, touch, conversation.workspace_id)
  },
})
