// A real Postgres in a process of its own, as a company's database for tests: it may be kept busy or killed. Version 18,
// since companies have such ones: 19 lacks settings that an attack can use.
import { spawn } from 'node:child_process'
import { createRequire } from 'node:module'
import { dirname, join } from 'node:path'
import { Client } from 'pg'
import { freePort } from './free-port.ts'

const SCHEMA = `
  CREATE TABLE marinas (id text PRIMARY KEY, name text NOT NULL, credit_cents int NOT NULL, note text);
  INSERT INTO marinas VALUES ('marina-1', 'Ærø Harbour', 500, NULL), ('marina-2', 'Svendborg', 0, 'New');
`

/** What a founder would register for the marinas. */
export const MARINA_QUERY =
  'SELECT m.id, m.name AS label, m.credit_cents, m.note FROM public.marinas m WHERE m.id = $1'

export async function startCompanyDatabase() {
  const script = join(
    dirname(createRequire(import.meta.url).resolve('@electric-sql/pglite-socket')),
    'scripts/server.js',
  )
  const port = await freePort()
  const database = spawn(process.execPath, [script, `--port=${port}`, '--max-connections=20'], {
    stdio: ['ignore', 'pipe', 'inherit'],
  })
  const ended = new Promise(resolve => database.once('exit', resolve))
  await new Promise<void>((resolve, reject) => {
    database.stdout.on('data', output => /listening/i.test(String(output)) && resolve())
    database.once('exit', () => reject(new Error('The test database ended before it was ready.')))
  })
  const address = `postgres://postgres:secret@127.0.0.1:${port}/postgres`
  const run = async (text: string, values: unknown[] = []) => {
    const client = new Client({ connectionString: address })
    await client.connect()
    try {
      return (await client.query(text, values)) as { rows: Record<string, unknown>[] }
    } finally {
      await client.end()
    }
  }
  await run(SCHEMA)
  return {
    address,
    run,
    async close() {
      database.kill('SIGKILL')
      await ended
    },
  }
}
export type CompanyDatabase = Awaited<ReturnType<typeof startCompanyDatabase>>
