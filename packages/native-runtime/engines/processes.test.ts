import { once } from 'node:events'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import os from 'node:os'
import path from 'node:path'
import { expect, it, onTestFinished, vi } from 'vitest'
import { turnProcesses } from './processes.ts'

const onUnix = it.skipIf(process.platform === 'win32')

/** Stands before the system's own, which lists the processes. */
function listBy(script: string) {
  const folder = mkdtempSync(path.join(os.tmpdir(), 'quorvane-ps-'))
  onTestFinished(() => {
    vi.unstubAllEnvs()
    rmSync(folder, { recursive: true })
  })
  writeFileSync(path.join(folder, 'ps'), `#!/bin/sh\n${script}\nexec /bin/ps "$@"\n`, { mode: 0o755 })
  vi.stubEnv('PATH', `${folder}:${process.env.PATH}`)
}

onUnix('ends all while Ctrl+C is pressed again in the terminal', async () => {
  listBy('[ -e "$0-1" ] || { touch "$0-1"; kill -INT $$; }')
  const processes = turnProcesses()
  const tool = processes.start('sleep', ['600'], {})
  const ended = once(tool, 'exit')
  await processes.end()
  expect(await ended).toEqual([null, 'SIGTERM'])
})

onUnix('lets programs end by themselves, also where it takes long to find them', async () => {
  listBy('sleep 1.5')
  const processes = turnProcesses()
  const tool = processes.start('sh', ['-c', 'trap "exit 7" TERM; echo; while :; do sleep 0.1; done'], {})
  await once(tool.stdout, 'data')
  const ended = once(tool, 'exit')
  await processes.end()
  expect(await ended).toEqual([7, null])
})
