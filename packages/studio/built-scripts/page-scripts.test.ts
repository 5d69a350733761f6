import { execFileSync } from 'node:child_process'
import path from 'node:path'
import { test } from 'vitest'

test('the built page scripts are those of their sources', () => {
  execFileSync(process.execPath, [path.join(import.meta.dirname, '../page-scripts/build.mjs'), '--check'])
})
