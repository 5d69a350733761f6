import { conversationById, nameOf } from '../conversations/conversation.ts'
import type { GivenSource } from '../turns/given/given-source.ts'
import { tasksToBuild } from '../work/plan.ts'
import { toldTask } from '../work/told-task.ts'
import { findWorkRow } from '../work/work-rows.ts'
import { BUILD, BUILDS, type BuildRow, buildById } from './own-record.ts'

/** What a Build was started for: its task with all that lies below it. */
export const taskSituation: GivenSource = (store, conversation) => {
  const { task_id } = buildById(store, conversation.id)
  // Its first message holds the task's description, which need not repeat what it is about.
  if (!conversation.initiative_id)
    return task_id
      ? { text: `# Situation\nThis Build is for the task “${nameOf(conversation)}”.`, sources: [] }
      : null
  const initiative = conversationById(store, conversation.initiative_id)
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

/** They may change the same files while this one works. */
export const othersInFolder: GivenSource = (store, { id, workspace_id, working_directory }) => {
  const others = store.all<BuildRow>(
    `SELECT ${BUILD} FROM ${BUILDS} WHERE b.workspace_id = ? AND b.working_directory = ? AND b.id <> ?
       AND EXISTS (SELECT 1 FROM runs r WHERE r.conversation_id = b.id AND r.finished_at IS NULL)`,
    workspace_id,
    working_directory,
    id,
  )
  const named = others.map(build => `- “${nameOf(build)}” (Build ${build.id})`).join('\n')
  return others.length
    ? { text: `# Other Builds that are at work in this folder\n${named}`, sources: [] }
    : null
}
