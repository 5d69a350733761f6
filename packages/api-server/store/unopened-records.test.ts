import { randomUUID } from 'node:crypto'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { PREPARING_RECORDS } from '@quorvane/operating-contracts'
import Database from 'better-sqlite3'
import { expect, it } from 'vitest'
import { freePort } from '../testing/free-port.ts'
import { serverProgram } from '../testing/server-process.ts'
import { MIGRATIONS } from './migrations.ts'
import { explainUnopened } from './unopened-records.ts'

it.each([
  ['SQLITE_FULL', /^The disk is full. Free some space/],
  ['ENOSPC', /^The disk is full. Free some space/],
  ['SQLITE_CORRUPT_INDEX', /^The file is damaged. Put a whole copy/],
  ['SQLITE_CANTOPEN', /^Quorvane may not read and change them. Allow/],
  ['SQLITE_READONLY_DIRECTORY', /^Quorvane may not read and change them. Allow/],
  ['EACCES', /^Quorvane may not read and change them. Allow/],
  ['SQLITE_IOERR_FSYNC', /^The disk can’t be read or written. See/],
  ['SQLITE_BUSY', /^Another Quorvane server is using them. Quit/],
])('says what helps against %s', (code, words) => {
  const { reason, help } = explainUnopened(Object.assign(new Error('words for engineers'), { code }))
  expect(`${reason} ${help}`).toMatch(words)
  expect(help).toMatch(/, then start Quorvane again\.$/)
})

it('answers while it brings a large company to its version, and opens by itself', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'quorvane-preparing-'))
  const records = new Database(join(folder, 'records.sqlite'))
  records.pragma('journal_mode = WAL')
  records.exec(MIGRATIONS[0]!)
  records.exec(`INSERT INTO accounts (id, email, name, created_at)
    VALUES ('ada', 'ada@example.com', hex(zeroblob(16000000)), '2026-01-01')`)
  records.pragma('user_version = 1')
  records.pragma('wal_checkpoint(TRUNCATE)')
  // Nothing can be changed before this ends.
  records.exec('BEGIN IMMEDIATE')

  const port = await freePort()
  const started = (await serverProgram('preparing-test'))(folder, port)
  const ask = () =>
    fetch(`http://127.0.0.1:${port}/at/${randomUUID()}/api/auth/get-session`).then(
      async answer => [answer.status, await answer.json()],
      () => null,
    )
  await expect.poll(ask, { timeout: 60_000 }).toEqual([503, { message: PREPARING_RECORDS }])
  records.exec('ROLLBACK')
  records.close()
  const { process } = await started
  expect(await ask()).toEqual([200, null])
  process.kill('SIGKILL')
  await rm(folder, { recursive: true, force: true })
})
