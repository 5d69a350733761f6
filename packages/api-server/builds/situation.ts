import { conversationById, nameOf } from '../conversations/conversation.ts'
import type { GivenSource } from '../turns/given/given-source.ts'
import { tasksToBuild } from '../work/plan.ts'
import { toldTask } from '../work/told-task.ts'
import { findWorkRow } from '../work/work-rows.ts'
import { buildById } from './own-record.ts'

/** What a Build was started for: its task with all that lies below it. */
export const taskSituation: GivenSource = (store, conversation) => {
  if (!conversation.initiative_id) return null
  const initiative = conversationById(store, conversation.initiative_id)
  const { task_id } = buildById(store, conversation.id)
  const tasks = task_id ? tasksToBuild(store, task_id).slice(0, 100) : []
  const described = tasks.map(({ id }) => toldTask(store, findWorkRow(store, conversation.workspace_id, id)!))
  return {
    text: [
      `# Situation\nThis Build belongs to the initiative “${nameOf(initiative)}”: ${initiative.objective}`,
      ...described,
    ].join('\n\n'),
    sources: [],
  }
}
