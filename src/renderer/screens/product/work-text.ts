import type { WorkItem } from '@quorvane/api-server'
import type { WorkDocument } from '@quorvane/operating-contracts'
import { workLabel } from '../../data/work-items.model.ts'

/** All that an editor can change of an item, as lines that can be compared. */
export function workText(document: WorkDocument, records: readonly WorkItem[]): string {
  const titleOf = (id: string) => records.find(item => item.id === id)?.document.title || 'Untitled work'
  const { status, priority, capability, horizon, owner, parentId, dependencyIds, evidence } = document
  return [
    document.title,
    [status, priority, capability, horizon].map(workLabel).join(' · '),
    owner && `Owner: ${owner}`,
    parentId && `Part of: ${titleOf(parentId)}`,
    ...dependencyIds.map(id => `Waits for: ${titleOf(id)}`),
    ...evidence.map(({ label, ref }) => `Evidence: ${label} (${ref})`),
    document.archived && 'Archived',
    ...(
      [
        ['Description', document.description],
        ['Desired outcome', document.outcome],
        ['Acceptance criteria', document.acceptanceCriteria],
        ['Completion summary', document.completionSummary],
        ['Deviation notes', document.deviationNote],
      ] as const
    ).map(([name, text]) => text?.trim() && `\n${name}\n${text}`),
  ]
    .filter(Boolean)
    .join('\n')
}
