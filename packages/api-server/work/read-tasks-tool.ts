import { z } from 'zod'
import { agentTool } from '../host-tools/agent-tool.ts'
import { pageFrom } from '../host-tools/pages.ts'
import { initiativeIdOf } from '../initiatives/own-record.ts'
import { notFound } from '../refusal.ts'
import { idOf } from '../store/record-id.ts'
import { toldTask } from './told-task.ts'
import { findWorkRow, type WorkRow } from './work-rows.ts'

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
        'Left out, it is every task of the initiative, also what a plan change has just added. In a Build without one, it is what is open under Product and belongs to none.',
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
    return pageFrom(rows.map(row => toldTask(store, row)).join('\n\n'), offset)
  },
})
