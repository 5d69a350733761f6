import { once } from 'node:events'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import os from 'node:os'
import path from 'node:path'
import { expect, it, onTestFinished, vi } from 'vitest'
import { turnProcesses } from './processes.ts'

it.skipIf(process.platform === 'win32')(
  'ends all while Ctrl+C is pressed again in the terminal',
  async () => {
    const folder = mkdtempSync(path.join(os.tmpdir(), 'quorvane-ps-'))
    onTestFinished(() => {
      vi.unstubAllEnvs()
      rmSync(folder, { recursive: true })
    })
    const script = '#!/bin/sh\n[ -e "$0-1" ] || { touch "$0-1"; kill -INT $$; }\nexec /bin/ps "$@"\n'
    writeFileSync(path.join(folder, 'ps'), script, { mode: 0o755 })
    vi.stubEnv('PATH', `${folder}:${process.env.PATH}`)
    const processes = turnProcesses()
    const tool = processes.start('sleep', ['600'], {})
    const ended = once(tool, 'exit')
    await processes.end()
    expect(await ended).toEqual([null, 'SIGTERM'])
  },
)
