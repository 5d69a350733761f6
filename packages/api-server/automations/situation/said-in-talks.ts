import { builtInOf } from '@quorvane/operating-contracts'
import { IS_DISCUSSION } from '../../discussions/discussion.ts'
import type { GivenSource } from '../../turns/given/given-source.ts'
import { automationOf, configOf } from '../automation.ts'
import { LAST_RUN } from './last-run.ts'
import { dated, type Told } from './told-before.ts'

/** Nobody can answer under a brief, which sends the founder there. Others would do again what was asked for in a talk. */
export const saidInTalks: GivenSource = (store, conversation) => {
  const { id, workspace_id } = conversation
  const automation = automationOf(store, conversation)
  if (!automation || builtInOf(configOf(automation)) !== 'brief') return null
  const told = store.all<Told>(
    `SELECT '[' || ifnull(c.title, substr(c.objective, 1, 80)) || '](/initiatives/' || c.id || '): ' || m.content AS text,
       m.created_at AS at FROM conversations c JOIN messages m ON m.conversation_id = c.id AND m.user_id IS NOT NULL
     WHERE c.workspace_id = ? AND ${IS_DISCUSSION} AND m.created_at > nullif(${LAST_RUN}, '')
     ORDER BY m.created_at DESC LIMIT 20`,
    workspace_id,
    id,
  )
  if (!told.length) return null
  const lines = dated(store, workspace_id, told)
  return {
    text: `# What the founder wrote under Discussions since your last run\nIt was answered there.\n${lines.join('\n')}`,
    sources: [],
  }
}
