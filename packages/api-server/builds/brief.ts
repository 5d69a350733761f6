import type { WorkDocument } from '@quorvane/operating-contracts'

/** The words with which an approved Build begins. */
export const briefOf = ({ title, description, outcome, acceptanceCriteria }: WorkDocument) =>
  [
    description || title,
    outcome && `## Outcome\n${outcome}`,
    acceptanceCriteria && `## Acceptance criteria\n${acceptanceCriteria}`,
  ]
    .filter(Boolean)
    .join('\n\n')
