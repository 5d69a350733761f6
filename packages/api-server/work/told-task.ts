import type { WorkDocument } from '@quorvane/operating-contracts'
import type { Store } from '../store/store.ts'
import { requirementsText, taskNames, versionOf } from './task-words.ts'
import { documentOf, findWorkRow, type WorkRow } from './work-rows.ts'

/** An archived task keeps its status, but nobody does it any more. */
const howFar = ({ archived, status }: WorkDocument) => (archived && status !== 'done' ? 'archived' : status)

/** A task as agents read it: whole, and with the versionId by which they may change its words. */
export function toldTask(store: Store, row: WorkRow): string {
  const task = documentOf(row)
  const nameOf = taskNames(store)
  // One of another initiative stands nowhere else in what they read.
  const needed = (id: string) => {
    const found = findWorkRow(store, row.workspace_id, id)
    return `${nameOf(id)} (task ${id}${found ? `, ${howFar(documentOf(found))}` : ''})`
  }
  const evidence = task.evidence.map(({ kind, label, ref }) => `- ${label} (${kind} ${ref})`)
  return [
    `## ${task.title} (task ${row.id}, ${howFar(task)}, versionId ${versionOf(task)})`,
    task.parentId && `Part of ${nameOf(task.parentId)} (task ${task.parentId})`,
    requirementsText(task, needed, 'the founder'),
    task.completionSummary && `**Done:** ${task.completionSummary}`,
    task.deviationNote && `**Otherwise than planned:** ${task.deviationNote}`,
    evidence.length && `**Evidence:**\n${evidence.join('\n')}`,
  ]
    .filter(Boolean)
    .join('\n\n')
}
