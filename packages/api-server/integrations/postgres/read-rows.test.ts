// What a target query may do to a company's database: read one record, and nothing else.
import { type AddressInfo, createServer } from 'node:net'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { type CompanyDatabase, MARINA_QUERY, startCompanyDatabase } from '../../testing/company-database.ts'
import { parseAddress } from './address.ts'
import { readRows, tryDatabase } from './read-rows.ts'

let database: CompanyDatabase
beforeAll(async () => {
  database = await startCompanyDatabase()
})
afterAll(() => database.close())

const read = (statement: string, value: string | null = 'marina-1', ms?: number) =>
  readRows(parseAddress(database.address), statement, [value], { rows: 2, ...(ms && { ms }) })

it.each([
  [MARINA_QUERY, ['marina-1', 'Ærø Harbour', '500', null]],
  [`${MARINA_QUERY}; -- the end`, ['marina-1', 'Ærø Harbour', '500', null]],
  ['WITH m AS (SELECT * FROM marinas) SELECT upper(name) FROM m WHERE id = $1', ['ÆRØ HARBOUR']],
  [
    `SELECT 9007199254740993 AS n, $1 AS id, timestamptz '2026-01-01Z' IS NOT NULL`,
    ['9007199254740993', 'marina-1', 't'],
  ],
])('reads %s', async (statement, row) => {
  expect((await read(statement)).rows).toEqual([row])
})

it('binds values instead of writing them into the query', async () => {
  expect((await read(MARINA_QUERY, `' OR true --`)).rows).toEqual([])
})

it.each([
  'UPDATE marinas SET credit_cents = 0 WHERE id = $1',
  'WITH gone AS (DELETE FROM marinas WHERE id = $1 RETURNING *) SELECT * FROM gone',
  'SELECT $1; DROP TABLE marinas',
  'SELECT $1) x; DROP TABLE marinas; --',
  'SELECT * INTO copies FROM marinas WHERE id = $1',
  'SELECT * FROM marinas WHERE id = $1 FOR UPDATE',
  'COMMIT',
  `COPY marinas TO PROGRAM 'sh'`,
  'SELECT pg_sleep(60), $1',
  `SELECT U&"\\0070g_read_file"('/etc/passwd'), $1`,
  `SELECT pg_catalog.pg_ls_dir('.'), $1`,
  `SELECT current_setting('data_directory'), $1`,
  `SELECT set_config('transaction_read_only', 'off', true), $1`,
  `SELECT query_to_xml('DELETE FROM marinas', true, true, ''), $1`,
  'SELECT * FROM pg_settings WHERE name = $1',
  'SELECT rolpassword FROM pg_catalog.pg_authid WHERE rolname = $1',
  'SELECT * FROM (TABLE information_schema.tables) t WHERE table_name = $1',
  '',
])('refuses %s', async statement => {
  await expect(read(statement)).rejects.toThrow(/^The target query/)
})

it('is held to reading by the session too', async () => {
  // A function of the company's own behind a view is beyond what the text of a query tells.
  await database.run(`
    CREATE FUNCTION spend() RETURNS int LANGUAGE sql AS 'UPDATE marinas SET credit_cents = 0 RETURNING 1';
    CREATE VIEW spending AS SELECT spend() AS id;`)
  await expect(read('SELECT id, $1 FROM spending')).rejects.toThrow(/read-only transaction/)
  expect((await read(MARINA_QUERY)).rows[0]![2]).toBe('500')
})

it('reads texts as they were checked where the database ends them elsewhere', async () => {
  // A backslash before the quote: one text for who checks, the end of another for this database.
  const words = ', current_setting($$data_directory$$) -- '
  await database.run('SET standard_conforming_strings = off')
  const { rows } = await read(`SELECT $1 AS id, '\\', '${words}'`)
  await database.run('RESET standard_conforming_strings')
  expect(rows).toEqual([['marina-1', '\\', words]])
})

it('tells that a server lets nobody in from here, and blames no password for it', async () => {
  const why = 'no pg_hba.conf entry for host "10.0.0.7", no encryption'
  const fields = Buffer.from(`SFATAL\0C28000\0M${why}\0\0`)
  const refusal = Buffer.from([0x45, 0, 0, 0, fields.length + 4, ...fields])
  const server = createServer(socket => socket.once('data', () => socket.end(refusal)))
  await new Promise<void>(done => server.listen(0, '127.0.0.1', done))
  const { port } = server.address() as AddressInfo
  await expect(tryDatabase(parseAddress(`postgres://ada:secret@127.0.0.1:${port}/shop`))).rejects.toThrow(why)
  server.close()
})

// The last one: this database is busy for ever afterwards.
it('ends by the clock', async () => {
  await database.run(`CREATE VIEW numbers AS SELECT generate_series(1, 1e12) AS n`)
  const started = Date.now()
  await expect(read('SELECT count(*), $1 FROM numbers', 'x', 500)).rejects.toThrow('took too long')
  expect(Date.now() - started).toBeLessThan(5000)
})
