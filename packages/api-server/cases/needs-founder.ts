import { lastWordOf } from './case.ts'

/** The support agent has something for the customer since the last word, as once a fault is mended. */
const hasDraft = (name: string) =>
  `EXISTS (SELECT 1 FROM case_events e JOIN case_messages m ON m.rowid = ${lastWordOf(`${name}.id`)}
     WHERE e.case_id = ${name}.id AND e.kind = 'suggestion' AND e.metadata ->> '$.answers' = m.id
     AND e.metadata ->> '$.runId' = ${name}.triage ->> '$.automationRunId')`

/** Open cases whose customer waits, or for whom a letter is ready; for a query that calls the case by this name. */
export const needsFounder = (name: string) =>
  `(${name}.state = 'open' AND ((SELECT author FROM case_messages WHERE rowid = ${lastWordOf(`${name}.id`)}) = 'customer'
     OR ${hasDraft(name)}))`
