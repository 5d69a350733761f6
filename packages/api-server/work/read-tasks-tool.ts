import { z } from 'zod'
import { type ConversationRow, conversationById, isClosed, nameOf } from '../conversations/conversation.ts'
import { isDiscussion } from '../discussions/discussion.ts'
import { agentTool } from '../host-tools/agent-tool.ts'
import { pageFrom } from '../host-tools/pages.ts'
import { initiativeIdOf } from '../initiatives/own-record.ts'
import { notFound } from '../refusal.ts'
import { idOf } from '../store/record-id.ts'
import type { Store } from '../store/store.ts'
import { toldTask } from './told-task.ts'
import { documentOf, findWorkRow, type WorkRow } from './work-rows.ts'

export const readTasks = agentTool({
  name: 'read_tasks',
  description:
    'Read tasks whole: what each asks for, how far it is, and the versionId that a change of its words starts from.',
  readOnly: true,
  input: z.object({
    taskIds: z
      .array(idOf('work_items'))
      .min(1)
      .max(50)
      .optional()
      .describe(
        'Left out, it is every task of the initiative, also what a plan change has just added; without one, what is open on the founder’s Product board and belongs to none. What else is open there follows by name.',
      ),
  }),
  run({ services: { store }, conversation }, { taskIds, offset }) {
    const rows =
      taskIds?.map(id => {
        const row = findWorkRow(store, conversation.workspace_id, id)
        if (!row) throw notFound('task')
        return row
      }) ??
      store.all<WorkRow>(
        `SELECT * FROM work_items WHERE workspace_id = ? AND mission_id IS ? AND is_task = 1 AND status <> 'cancelled'
           AND (mission_id IS NOT NULL OR status <> 'done') ORDER BY rowid`,
        conversation.workspace_id,
        initiativeIdOf(conversation),
      )
    // A Build of an initiative has its task.
    const isWhole = taskIds || conversation.initiative_id
    const told = [
      ...rows.map(row => toldTask(store, row)),
      ...(isWhole ? [] : elsewhere(store, conversation)),
    ]
    return pageFrom(told.join('\n\n'), offset)
  },
})

/**
 * The board that the founder speaks of shows more than one plan. Others’ work concerns only whoever talks of it, unless
 * their initiative ended without it.
 */
function elsewhere(store: Store, conversation: ConversationRow): string[] {
  const tasks = store.all<WorkRow>(
    `SELECT * FROM work_items WHERE workspace_id = ? AND mission_id IS NOT ? AND is_task = 1
       AND status NOT IN ('done', 'cancelled') AND (mission_id IS NULL OR ? OR mission_id IN
         (SELECT id FROM conversations WHERE stage IN ('Resolved', 'Abandoned'))) ORDER BY mission_id, rowid`,
    conversation.workspace_id,
    initiativeIdOf(conversation),
    Number(isDiscussion(conversation)),
  )
  const lines = tasks.map(row => {
    const { title, status, priority } = documentOf(row)
    const initiative = row.mission_id && conversationById(store, row.mission_id)
    const place = initiative
      ? `of “${nameOf(initiative)}”${isClosed(initiative) ? ` (${initiative.stage.toLowerCase()})` : ''}`
      : 'of no initiative'
    return `- ${title} (task ${row.id}, ${status}, ${priority} priority), ${place}`
  })
  return lines.length ? [`# Open elsewhere on the founder’s Product board\n${lines.join('\n')}`] : []
}
