import { z } from 'zod'
import { onlyArtifact } from '../artifacts/artifact-in.ts'
import { agentTool } from '../host-tools/agent-tool.ts'
import { Refusal } from '../refusal.ts'
import { completeWorkspaceSetup } from './finish-setup.ts'

export const completeSetup = agentTool({
  name: 'complete_setup',
  description:
    'Say that you know the company well enough: call it once the company profile is written and the founder agrees with it.',
  input: z.object({}),
  run({ services: { store }, touch, conversation }) {
    // What was saved as any other document, no later agent is given.
    if (!onlyArtifact(store, conversation.workspace_id, 'company_profile'))
      throw new Refusal(
        'PRECONDITION_FAILED',
        'There is no company profile yet. Save it with save_document as a new document of the type company_profile.',
      )
    completeWorkspaceSetup(store, touch, conversation.workspace_id)
  },
})
