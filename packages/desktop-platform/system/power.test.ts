import { chmodSync, existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import os from 'node:os'
import path from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { SystemPower } from './power.ts'

let folder: string
beforeEach(() => {
  folder = mkdtempSync(path.join(os.tmpdir(), 'quorvane-power-'))
})
afterEach(() => {
  vi.unstubAllEnvs()
  vi.useRealTimers()
  rmSync(folder, { recursive: true, force: true })
})

function listen(power: SystemPower) {
  const heard: string[] = []
  power.onSuspend(() => heard.push('suspend'))
  power.onResume(() => heard.push('resume'))
  return heard
}

test.skipIf(process.platform !== 'linux')('the system tells before it sleeps and when it wakes', async () => {
  const news = (asleep: boolean) =>
    `echo "/org/freedesktop/login1: org.freedesktop.login1.Manager.PrepareForSleep (${asleep},)"`
  writeFileSync(path.join(folder, 'gdbus'), `#!/bin/sh\n${news(true)}\nsleep 0.2\n${news(false)}\n`)
  chmodSync(path.join(folder, 'gdbus'), 0o755)
  vi.stubEnv('PATH', `${folder}:${process.env.PATH}`)
  const heard = listen(new SystemPower())
  await expect.poll(() => heard, { timeout: 60_000 }).toEqual(['suspend', 'resume'])
})

test('without such news a long gap between two ticks counts as sleep', () => {
  vi.stubEnv('PATH', folder)
  vi.useFakeTimers()
  const heard = listen(new SystemPower())
  vi.advanceTimersByTime(60_000)
  expect(heard).toEqual([])
  vi.setSystemTime(Date.now() + 3_600_000)
  vi.advanceTimersByTime(5000)
  expect(heard).toEqual(['suspend', 'resume'])
})

test.skipIf(process.platform !== 'linux')(
  'GNOME’s session hears for how long the machine stays awake',
  async () => {
    const heard = path.join(folder, 'heard')
    const imitate = (name: string, script: string) =>
      writeFileSync(path.join(folder, name), `#!/bin/sh\n${script}\n`, { mode: 0o755 })
    imitate('systemd-inhibit', 'shift 4; exec "$@"')
    imitate('gnome-session-inhibit', `echo "$*" >> ${heard}; cat; echo over >> ${heard}`)
    vi.stubEnv('PATH', `${folder}:${process.env.PATH}`)
    const told = () => existsSync(heard) && readFileSync(heard, 'utf8')
    const release = new SystemPower().blockSuspension('Quorvane is working')
    const held = '--app-id Quorvane --reason Quorvane is working --inhibit suspend cat\n'
    await expect.poll(told, { timeout: 60_000 }).toBe(held)
    release()
    await expect.poll(told, { timeout: 60_000 }).toBe(`${held}over\n`)
  },
)
