// The one record that an operation changes, read by the founder's query from the company's database.
import type { OperationTarget } from '@quorvane/operating-contracts'
import { type ConnectionRow, findConnection } from '../integrations/connection.ts'
import { plainText } from '../integrations/plain-text.ts'
import { readDatabase } from '../integrations/postgres/database.ts'
import type { Means } from '../means.ts'
import { Refusal } from '../refusal.ts'
import { sha256 } from '../store/canonical-json.ts'
import type { OperationTargetSource } from './records.ts'

const MOST_FACTS = 24

/** Runs the query without an id, so it finds nothing but shows what it would answer. */
export async function checkTargetQuery(services: Means, database: ConnectionRow, statement: string) {
  const { columns } = await readDatabase(services, database, statement, [null], { rows: 1 })
  const fault = (why: string) => new Refusal('BAD_REQUEST', `The target query must return ${why}`)
  if (!columns.includes('id') || !columns.includes('label')) throw fault('the columns id and label.')
  if (new Set(columns).size !== columns.length) throw fault('each column once.')
  if (columns.length > MOST_FACTS + 2) throw fault(`at most ${MOST_FACTS} columns besides id and label.`)
}

export async function readTarget(
  services: Means,
  workspaceId: string,
  { connectionId, statement }: OperationTargetSource,
  id: string,
): Promise<OperationTarget> {
  const database = findConnection(services.store, workspaceId, 'postgres', connectionId)
  const { columns, rows } = await readDatabase(services, database, statement, [id], { rows: 2 })
  const [row, another] = rows
  const record = Object.fromEntries(columns.map((column, index) => [column, row?.[index] ?? null]))
  if (!row || !record.id) throw new Refusal('NOT_FOUND', 'No record with this ID was found.')
  // Databases write some ids in their own case.
  if (another || record.id.toLowerCase() !== id.toLowerCase())
    throw new Refusal('CONFLICT', 'The target query must find exactly the record with the given ID.')
  const { id: found, label, ...facts } = record
  return {
    id: found.slice(0, 200),
    label: plainText(label || found, 500),
    // Of the whole row, so that no change hides behind a text that was cut.
    revision: sha256(JSON.stringify([columns, row])),
    facts: Object.fromEntries(
      Object.entries(facts).map(([fact, value]) => [
        fact.slice(0, 128),
        value === null ? null : plainText(value, 2000),
      ]),
    ),
    readAt: services.store.now().toISOString(),
  }
}
