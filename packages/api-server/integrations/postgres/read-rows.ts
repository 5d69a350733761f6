// One read of a company's database: a connection of its own, a transaction that can only read, one prepared statement
// with bound values, and an end by the clock whatever the database does.
import { Socket } from 'node:net'
import { OPERATING_LIMITS } from '@quorvane/operating-contracts'
import type { Client } from 'pg'
import { KeyRefused, Refusal } from '../../refusal.ts'
import type { DatabaseAddress } from './address.ts'
import { readQuery } from './read-query.ts'

export interface Rows {
  columns: string[]
  /** Every value as Postgres writes it: numbers keep their digits, times their zone. */
  rows: (string | null)[][]
}

const LARGEST_ROW = OPERATING_LIMITS.sampleBytes

/** At most `rows` rows; those over 32 KiB are passed over. */
export async function readRows(
  address: DatabaseAddress,
  statement: string,
  values: (string | null)[],
  { rows, ms = OPERATING_LIMITS.queryMs }: { rows: number; ms?: number },
): Promise<Rows> {
  const query = await readQuery(statement)
  return withDatabase(address, ms, async client => {
    const result = await client.query<(string | null)[]>({
      // On lines of its own, since the query may end in a comment.
      text: `SELECT quorvane_row.* FROM (\n${query}\n) AS quorvane_row
             WHERE octet_length(quorvane_row::text) <= ${LARGEST_ROW} LIMIT ${rows}`,
      values,
      rowMode: 'array',
      types: { getTypeParser: () => (value: string) => value },
    })
    return { columns: result.fields.map(field => field.name), rows: result.rows }
  })
}

/** Signs in and asks nothing. */
export const tryDatabase = (address: DatabaseAddress) =>
  withDatabase(address, OPERATING_LIMITS.queryMs, async () => {})

async function withDatabase<Result>(
  { encryption, ...address }: DatabaseAddress,
  ms: number,
  work: (client: Client) => Promise<Result>,
): Promise<Result> {
  // Loaded with the first read: no start should wait for it.
  const { default: postgres } = await import('pg')
  const socket = new Socket()
  const client = new postgres.Client({
    ...address,
    ssl: encryption !== 'none' && { rejectUnauthorized: encryption === 'verified' },
    stream: () => socket,
    application_name: 'Quorvane',
  })
  // Told by the failing call as well.
  client.on('error', () => {})
  let isLate = false
  const deadline = setTimeout(() => {
    isLate = true
    socket.destroy()
  }, ms)
  try {
    await client.connect()
    await client.query('BEGIN TRANSACTION READ ONLY')
    await client.query(`SET LOCAL statement_timeout = ${ms}`)
    // Where it is off a backslash ends strings elsewhere than for the parser that has checked the query.
    await client.query('SET LOCAL standard_conforming_strings = on')
    await client.query(`SET LOCAL lock_timeout = ${OPERATING_LIMITS.lockMs}`)
    const result = await work(client)
    await client.query('ROLLBACK')
    return result
  } catch (cause) {
    if ((cause as { code?: string }).code === '28P01') throw new KeyRefused('BAD_REQUEST', sentence(cause))
    throw new Refusal('BAD_REQUEST', isLate ? 'The database took too long to answer.' : sentence(cause))
  } finally {
    clearTimeout(deadline)
    // Nothing is open any more that a polite end could save.
    client.end().catch(() => {})
    socket.destroySoon()
  }
}

const KNOWN: Record<string, string> = {
  ECONNREFUSED: 'No database answers at this address.',
  ENOTFOUND: 'This database server was not found. Check the name in its address.',
  EAI_AGAIN: 'This database server was not found. Check the name in its address.',
  '28P01': 'The database does not accept this user and password.',
  '3D000': 'There is no database of this name on the server.',
  '57014': 'The database took too long to answer.',
  '55P03': 'The record is locked by somebody else right now. Try again.',
}

function sentence(cause: unknown): string {
  const { code = '', message } = cause as Error & { code?: string }
  const known = KNOWN[code]
  if (known) return known
  if (/CERT|SIGNATURE/.test(code))
    return 'The certificate of this database can’t be verified. To trust it all the same, end the address with ?sslmode=require.'
  // Five letters and digits are Postgres' own codes: its message says what is wrong with the query.
  return /^[0-9A-Z]{5}$/.test(code)
    ? `The database refused: ${message}.`.slice(0, 500)
    : 'The database could not be reached. Check its address and whether it asks for an encrypted connection.'
}
