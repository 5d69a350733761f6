import { conversationById, nameOf } from '../conversations/conversation.ts'
import type { GivenSource } from '../turns/given/given-source.ts'
import { tasksToBuild } from '../work/plan.ts'
import { buildById } from './own-record.ts'
import { nameInBuild } from './task-name.ts'

const FIELDS = ['description', 'outcome', 'acceptanceCriteria'] as const
const LABELS = { description: 'What', outcome: 'Outcome', acceptanceCriteria: 'Done when' }

/** What a Build was started for: its task with all that lies below it. */
export const taskSituation: GivenSource = (store, conversation) => {
  if (!conversation.initiative_id) return null
  const initiative = conversationById(store, conversation.initiative_id)
  const build = buildById(store, conversation.id)
  const tasks = build.task_id ? tasksToBuild(store, build.task_id).slice(0, 100) : []
  const described = tasks.map(task =>
    [
      `## ${nameInBuild(store, build, task)} (task ${task.id}, ${task.status})`,
      ...FIELDS.filter(field => task[field]).map(field => `${LABELS[field]}: ${task[field]}`),
    ].join('\n'),
  )
  return {
    text: [
      `# Situation\nThis Build belongs to the initiative “${nameOf(initiative)}”: ${initiative.objective}`,
      ...described,
    ].join('\n\n'),
    sources: [],
  }
}
