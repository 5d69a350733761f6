import type { Means } from '../../means.ts'
import { sha256 } from '../../store/canonical-json.ts'
import { type ConnectionRow, secretOf } from '../connection.ts'
import type { Check, PostgresConnection } from '../records.ts'
import type { DatabaseAddress } from './address.ts'

interface Configuration extends Omit<DatabaseAddress, 'password'> {
  label: string
}

export const configurationOf = (row: ConnectionRow) => JSON.parse(row.configuration) as Configuration

export function databaseRecord(row: ConnectionRow): PostgresConnection {
  const { encryption: _, ...configuration } = configurationOf(row)
  const { at, error } = JSON.parse(row.last_check) as Check
  return {
    id: row.id,
    slug: row.slug,
    state: error ? 'failed' : 'ready',
    configuration,
    lastCheck: { at, error },
  }
}

export function databaseAddress(services: Means, row: ConnectionRow): DatabaseAddress {
  const { label: _, ...address } = configurationOf(row)
  return { ...address, password: secretOf(services, row) ?? '' }
}

/** The same while the same database stands behind it, whoever signs in there. */
export const databaseRevision = ({ host, port, database }: DatabaseAddress) =>
  sha256(JSON.stringify([host, port, database]))
