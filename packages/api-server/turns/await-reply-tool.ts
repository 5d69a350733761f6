import { z } from 'zod'
import { agentTool } from '../host-tools/agent-tool.ts'

export const awaitReply = agentTool({
  name: 'await_reply',
  description:
    'Say that you can’t go on until the founder answers what you ask in your last message. Call it just before that message: the founder is then told that you wait. For one short question with a few answers use the question prompt instead.',
  input: z.object({}),
  run({ services: { store }, run }) {
    store.run('UPDATE runs SET waits_for_reply = 1 WHERE id = ?', run.id)
    return { waits: true }
  },
})
