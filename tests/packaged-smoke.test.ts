import { execFile } from 'node:child_process'
import { cpSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import os from 'node:os'
import path from 'node:path'
import { promisify } from 'node:util'
import { expect, it, onTestFinished } from 'vitest'

const run = promisify(execFile)

/**
 * The self-check only accepts a folder below this name, which on Linux only root could make. So our copy of the
 * package is given another; all else in it stays as it is shipped.
 */
const SMOKE_FOLDERS = '/private/tmp/quorvane-smoke-'

function acceptSmokeFolder(installed: string, folder: string) {
  const main = path.join(installed, 'main/main.js')
  const around = readFileSync(main, 'utf8').split(JSON.stringify(SMOKE_FOLDERS))
  expect(around).toHaveLength(2)
  writeFileSync(main, around.join(JSON.stringify(folder)))
}

it('a package runs outside the repository and passes its own self-check', { timeout: 180_000 }, async () => {
  const { stdout } = await run(process.execPath, ['scripts/package.mjs', '--folder-only'])
  const away = mkdtempSync(path.join(os.tmpdir(), 'packaged-'))
  const smokeFolder = mkdtempSync(path.join(os.tmpdir(), 'smoke-'))
  onTestFinished(() => {
    for (const folder of [away, smokeFolder]) rmSync(folder, { recursive: true, force: true })
  })
  cpSync(stdout.trim().split('\n').at(-1)!, away, { recursive: true })
  acceptSmokeFolder(away, smokeFolder)

  const licences = readFileSync(path.join(away, 'licences.txt'), 'utf8')
  // Of the main process, the window's script and its font.
  for (const bundled of ['undici', 'react-router', '@fontsource-variable/inter'])
    expect(licences).toMatch(
      new RegExp(`^${bundled} [\\d.]+ \\((MIT|OFL-1.1)\\)\n\n.*(Copyright|License)`, 'm'),
    )

  const { DISPLAY, WAYLAND_DISPLAY, QUORVANE_HEADLESS, ...withoutDisplay } = process.env
  const unseen = run(path.join(away, 'quorvane'), { env: { ...withoutDisplay, HOME: smokeFolder } })
  await expect(unseen).rejects.toMatchObject({ code: 1, stderr: expect.stringContaining('no display') })

  const { code } = await run(path.join(away, 'quorvane'), [`--quorvane-smoke-test=${smokeFolder}`], {
    cwd: os.tmpdir(),
    timeout: 90_000,
    env: { ...process.env, QUORVANE_HEADLESS: '1' },
  }).then(
    () => ({ code: 0 }),
    error => ({ code: error.code }),
  )
  const result = JSON.parse(readFileSync(path.join(smokeFolder, 'smoke-result.json'), 'utf8'))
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
