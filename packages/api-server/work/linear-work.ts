// A Linear issue as a work item. What it left behind there is one link away.
import { emptyWorkDocument, type WorkDocument } from '@quorvane/operating-contracts'
import type { LinearIssue } from '../integrations/linear/linear-issues.ts'

const STATUS = new Map<string, WorkDocument['status']>([
  ['triage', 'backlog'],
  ['backlog', 'backlog'],
  ['unstarted', 'ready'],
  ['started', 'in_progress'],
  ['completed', 'done'],
  ['canceled', 'cancelled'],
  ['duplicate', 'cancelled'],
])
/** In Linear's order: none, urgent, high, medium, low. */
const PRIORITY = ['normal', 'urgent', 'high', 'normal', 'low'] as const

const LONGEST_TITLE = 160
const LONGEST_DESCRIPTION = 100_000

export const omittedDescriptionCharacters = ({ description }: LinearIssue) =>
  Math.max(0, (description ?? '').length - LONGEST_DESCRIPTION)

/** Null for an issue in a state that nobody here knows. */
export function workOfIssue(issue: LinearIssue): WorkDocument | null {
  const { identifier, title, url, state, priority, assignee } = issue
  const status = STATUS.get(state.type)
  if (!status) return null
  const isLong = title.length > LONGEST_TITLE
  const description = (issue.description ?? '').slice(0, LONGEST_DESCRIPTION)
  return {
    ...emptyWorkDocument('task', isLong ? `${title.slice(0, LONGEST_TITLE - 1)}…` : title),
    description: isLong ? `${title}\n\n${description}` : description,
    status,
    priority: PRIORITY[priority] ?? 'normal',
    owner: (assignee?.name ?? '').slice(0, 160),
    evidence: [{ kind: 'url', label: `${identifier} in Linear`, ref: url }],
    completionSummary: status === 'done' ? 'Completed in Linear.' : '',
  }
}
