import { createHash } from 'node:crypto'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import Database from 'better-sqlite3'
import { afterEach, beforeEach, expect, it } from 'vitest'
import { MIGRATIONS } from './migrations.ts'
import { Store } from './store.ts'

let folder: string
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'quorvane-migrations-'))
})
afterEach(() => rm(folder, { recursive: true, force: true }))

/** A folder as the release with so many steps left it. */
function writtenBy(steps: number, rows = '') {
  const db = new Database(join(folder, 'records.sqlite'))
  for (const step of MIGRATIONS.slice(0, steps)) db.exec(step)
  db.exec(rows)
  db.pragma(`user_version = ${steps}`)
  db.close()
}

const schemaOf = (store: Store) =>
  store.all('SELECT name, sql FROM sqlite_master WHERE sql IS NOT NULL ORDER BY name')

it('never edits a step that founders’ folders have taken', () => {
  const digests = MIGRATIONS.map(step => createHash('sha256').update(step).digest('hex').slice(0, 16))
  // A new step adds its digest here; a changed one belongs into a new step.
  expect(digests).toEqual(['3a4167650014b293', '7acebde1e33a9bd7'])
})

it.each(MIGRATIONS.map((_, index) => index + 1))('brings a folder of version %i up to date', version => {
  const now = () => new Date()
  const fresh = new Store(join(folder, 'fresh'), now)
  writtenBy(
    version,
    `INSERT INTO accounts (id, email, created_at) VALUES ('a', 'ada@example.com', '2026-12-25');
     INSERT INTO workspaces (id, owner_id, slug, name, created_at) VALUES ('w', 'a', 'harbour', 'Harbour', '2026-12-25')`,
  )
  const store = new Store(folder, now)
  expect(schemaOf(store)).toEqual(schemaOf(fresh))
  expect(store.get('SELECT owner_id, name FROM workspaces')).toEqual({ owner_id: 'a', name: 'Harbour' })
  store.close()
  fresh.close()
})

it('leaves the folder of a newer version alone', () => {
  writtenBy(1)
  const db = new Database(join(folder, 'records.sqlite'))
  db.pragma('user_version = 999')
  db.close()
  expect(() => new Store(folder, () => new Date())).toThrow('They were written by a newer Quorvane.')
})
