import { randomUUID } from 'node:crypto'
import { z } from 'zod'
import { agentTool } from '../host-tools/agent-tool.ts'
import { notFound } from '../refusal.ts'
import { saveWork } from './plan.ts'

export const saveTask = agentTool({
  name: 'save_task',
  description:
    'Add a task to the initiative’s plan, or change one by its taskId: its texts while you plan, its status, evidence and completionSummary as the work goes on.',
  kinds: ['initiative', 'growth', 'build'],
  input: z.object({ taskId: z.string().optional(), fields: z.record(z.string(), z.unknown()) }),
  run({ services: { store }, touch, conversation }, { taskId, fields }) {
    const missionId = conversation.initiative_id ?? conversation.id
    const known = taskId
      ? store.get('SELECT 1 FROM work_items WHERE id = ? AND mission_id = ?', taskId, missionId)
      : null
    if (taskId && !known) throw notFound('task')
    const id = taskId ?? randomUUID()
    saveWork(store, touch, { workspace_id: conversation.workspace_id, mission_id: missionId }, id, fields)
    return { taskId: id }
  },
})
