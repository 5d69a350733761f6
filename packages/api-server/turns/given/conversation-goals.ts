import { listed } from '../../text.ts'
import { type WorkRow, workItem } from '../../work/work-rows.ts'
import type { GivenSource } from './given-source.ts'

/** What the founder and the agent work toward in this conversation. */
export const conversationGoals: GivenSource = (store, { id }) => {
  const goals = store
    .all<WorkRow>('SELECT * FROM work_items WHERE mission_id = ? AND is_task = 0 ORDER BY rowid', id)
    .map(workItem)
    .filter(({ document }) => document.goal && !document.archived)
  if (goals.length === 0) return null
  const lines = goals.map(({ id, document: { title, outcome, goal, completionSummary } }) =>
    [
      `${title} (${id}): ${goal!.state.replace('_', ' ')}`,
      outcome && `Wanted: ${outcome}`,
      goal!.nextStep && `Next: ${goal!.nextStep}`,
      completionSummary && `Result: ${completionSummary}`,
    ]
      .filter(Boolean)
      .join('; '),
  )
  return {
    text: `# Goals of this conversation\n${listed(lines)}`,
    sources: goals.map(({ id, document }) => ({
      kind: 'conversation_goal',
      ref: `goal:${id}@${document.revision}`,
      includedWhy: document.title,
      state: 'current',
    })),
  }
}
