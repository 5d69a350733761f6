import { z } from 'zod'
import { agentTool } from '../host-tools/agent-tool.ts'
import { pageFrom } from '../host-tools/pages.ts'
import { notFound } from '../refusal.ts'
import { idOf } from '../store/record-id.ts'
import { toldTask } from './told-task.ts'
import { findWorkRow } from './work-rows.ts'

export const readTasks = agentTool({
  name: 'read_tasks',
  description:
    'Read tasks whole: what each asks for, how far it is, and the versionId that a change of its words starts from.',
  readOnly: true,
  input: z.object({ taskIds: z.array(idOf('work_items')).min(1).max(50) }),
  run({ services: { store }, conversation }, { taskIds, offset }) {
    const tasks = taskIds.map(id => {
      const row = findWorkRow(store, conversation.workspace_id, id)
      if (!row) throw notFound('task')
      return toldTask(store, row)
    })
    return pageFrom(tasks.join('\n\n'), offset)
  },
})
