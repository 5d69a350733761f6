import type { Means } from '../../means.ts'
import { sha256 } from '../../store/canonical-json.ts'
import { type ConnectionRow, checkOf, secretOf, stateOf } from '../connection.ts'
import { noticeFor, noticing } from '../notice.ts'
import type { PostgresConnection } from '../records.ts'
import type { DatabaseAddress } from './address.ts'
import { readRows } from './read-rows.ts'

interface Configuration extends Omit<DatabaseAddress, 'password'> {
  label: string
}

const configurationOf = (row: ConnectionRow) => JSON.parse(row.configuration) as Configuration

export function databaseRecord(row: ConnectionRow): PostgresConnection {
  const { encryption: _, ...configuration } = configurationOf(row)
  const { at, error } = checkOf(row)
  return {
    id: row.id,
    slug: row.slug,
    state: stateOf(row),
    configuration,
    lastCheck: { at, error },
  }
}

export function databaseAddress(services: Means, row: ConnectionRow): DatabaseAddress {
  const { label: _, ...address } = configurationOf(row)
  return { ...address, password: secretOf(services, row) ?? '' }
}

/** What a query finds in a connected database. */
export const readDatabase = (
  services: Means,
  row: ConnectionRow,
  statement: string,
  values: (string | null)[],
  limits: { rows: number },
) =>
  noticing(noticeFor(services, row), () =>
    readRows(databaseAddress(services, row), statement, values, limits),
  )

/** The same while the same database stands behind it, whoever signs in there. */
export const databaseRevision = ({ host, port, database }: DatabaseAddress) =>
  sha256(JSON.stringify([host, port, database]))
