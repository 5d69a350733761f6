import { conversationById, nameOf } from '../../conversations/conversation.ts'
import type { GivenSource } from './given.ts'

interface Task {
  id: string
  title: string
  description: string
  outcome: string
  acceptanceCriteria: string
  status: string
}

const FIELDS = ['description', 'outcome', 'acceptanceCriteria'] as const
const LABELS = { description: 'What', outcome: 'Outcome', acceptanceCriteria: 'Done when' }

/** What a Build was started for: its task with all that lies below it. */
export const taskSituation: GivenSource = (store, conversation) => {
  if (conversation.kind !== 'build' || !conversation.initiative_id) return null
  const initiative = conversationById(store, conversation.initiative_id)
  const tasks = store.all<Task>(
    `WITH RECURSIVE below (id) AS (SELECT ? UNION SELECT t.id FROM work_items t JOIN below b ON t.parent_id = b.id)
     SELECT t.id, t.status, json_extract(t.document, '$.title') AS title,
       json_extract(t.document, '$.description') AS description, json_extract(t.document, '$.outcome') AS outcome,
       json_extract(t.document, '$.acceptanceCriteria') AS acceptanceCriteria
     FROM work_items t JOIN below USING (id) WHERE t.status <> 'cancelled' ORDER BY t.rowid LIMIT 100`,
    conversation.task_id ?? '',
  )
  const described = tasks.map(task =>
    [
      `## ${task.title} (task ${task.id}, ${task.status})`,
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
