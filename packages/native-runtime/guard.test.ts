import { spawn } from 'node:child_process'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import os from 'node:os'
import path from 'node:path'
import { expect, it } from 'vitest'
import { watchScript } from './guard.ts'

const MARK = `QUORVANE_OWNER=${process.pid}-test`

it.skipIf(process.platform === 'win32')(
  'on a Mac ends everything marked, however much there is',
  async () => {
    const folder = mkdtempSync(path.join(os.tmpdir(), 'quorvane-guard-'))
    const left = spawn('sleep', ['600'])
    // Lists the search itself, many that are gone already, and the one that is left last.
    const list = `/bin/ps -A -o pid=,args=\nyes "99999999 node ${MARK}" | head -9999\nsleep 0.3\necho "${left.pid} node ${MARK}"`
    writeFileSync(path.join(folder, 'ps'), `#!/bin/sh\nsleep 0.3\n${list}\n`, { mode: 0o755 })
    const env = { PATH: `${folder}:${process.env.PATH}` }
    const guard = spawn('/bin/sh', ['-c', watchScript('darwin')], {
      env,
      stdio: ['pipe', 'ignore', 'ignore'],
    })
    try {
      const ended = new Promise(done => guard.once('exit', done))
      guard.stdin.end(`${MARK}\n`)
      await ended
      await expect.poll(() => left.signalCode).toBe('SIGKILL')
    } finally {
      left.kill('SIGKILL')
      rmSync(folder, { recursive: true })
    }
  },
)
