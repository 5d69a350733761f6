import { execFile } from 'node:child_process'
import { cpSync, mkdirSync, mkdtempSync, readFileSync, rmSync } from 'node:fs'
import os from 'node:os'
import path from 'node:path'
import { promisify } from 'node:util'
import { expect, it, onTestFinished } from 'vitest'

const run = promisify(execFile)

/** The self-check only accepts a folder of its own below this name. */
const SMOKE_FOLDER = `/private/tmp/quorvane-smoke-${process.pid}`

it('a package runs outside the repository and passes its own self-check', { timeout: 180_000 }, async () => {
  const { stdout } = await run(process.execPath, ['scripts/package.mjs', '--folder-only'])
  const away = mkdtempSync(path.join(os.tmpdir(), 'packaged-'))
  mkdirSync(SMOKE_FOLDER, { recursive: true })
  onTestFinished(() => {
    for (const folder of [away, SMOKE_FOLDER]) rmSync(folder, { recursive: true, force: true })
  })
  cpSync(stdout.trim().split('\n').at(-1)!, away, { recursive: true })

  const licences = readFileSync(path.join(away, 'licences.txt'), 'utf8')
  // Of the main process, the window's script and its font.
  for (const bundled of ['undici', 'react-router', '@fontsource-variable/inter'])
    expect(licences).toMatch(
      new RegExp(`^${bundled} [\\d.]+ \\((MIT|OFL-1.1)\\)\n\n.*(Copyright|License)`, 'm'),
    )

  const { code } = await run(path.join(away, 'quorvane'), [`--quorvane-smoke-test=${SMOKE_FOLDER}`], {
    cwd: os.tmpdir(),
    timeout: 90_000,
    env: { ...process.env, QUORVANE_HEADLESS: '1' },
  }).then(
    () => ({ code: 0 }),
    error => ({ code: error.code }),
  )
  const result = JSON.parse(readFileSync(path.join(SMOKE_FOLDER, 'smoke-result.json'), 'utf8'))
  expect({ code, ...result }).toMatchObject({
    code: 0,
    bridge: true,
    canvasScripts: true,
    sessionEmpty: true,
    protocolStatus: 401,
    ipcDenied: true,
    signInRendered: true,
    nodeAbsent: true,
    studioImport: true,
    resources: true,
    packaged: true,
  })
})
