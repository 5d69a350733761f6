import { z } from 'zod'
import { agentTool } from '../host-tools/agent-tool.ts'
import { propose } from './actions.ts'

export const proposeAction = agentTool({
  name: 'propose_action',
  description:
    'Put an action before the founder. Nothing of it happens until the founder approves exactly this payload.',
  kinds: ['initiative', 'growth', 'discussion', 'setup', 'build'],
  input: z.object({
    type: z.string().min(1).max(100),
    risk: z.enum(['Spend', 'Critical', 'Authorize', 'Write', 'Draft', 'Read']),
    payload: z.record(z.string(), z.unknown()),
  }),
  run: ({ services: { store }, touch, conversation }, proposal) => ({
    actionId: propose(
      store,
      touch,
      conversation.workspace_id,
      conversation.initiative_id ?? conversation.id,
      proposal,
    ),
  }),
})
