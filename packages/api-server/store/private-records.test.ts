import { mkdirSync, mkdtempSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, expect, it } from 'vitest'
import { startTestServer } from '../testing/test-server.ts'

const home = mkdtempSync(join(tmpdir(), 'quorvane-private-'))
afterEach(() => rmSync(home, { recursive: true, force: true }))

it('keeps records to their founder in a folder that all may read, also those of before', async () => {
  const folder = join(home, 'server')
  mkdirSync(folder, { mode: 0o755 })
  const rights = () =>
    ['records.sqlite', 'records.sqlite-wal', 'server-key'].map(name =>
      (statSync(join(folder, name)).mode & 0o777).toString(8),
    )
  const first = await startTestServer({ folder })
  expect(rights()).toEqual(['600', '600', '600'])
  await first.close()

  rmSync(join(folder, 'records.sqlite'))
  rmSync(join(folder, 'server-key'))
  writeFileSync(join(folder, 'records.sqlite'), '', { mode: 0o644 })
  const next = await startTestServer({ folder })
  expect(rights()).toEqual(['600', '600', '600'])
  await next.close()
})
