import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import os from 'node:os'
import path from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { InstanceLock } from './instance-lock.ts'

const { watch } = vi.hoisted(() => ({ watch: vi.fn() }))
vi.mock('node:fs', async importActual => {
  const fs = await importActual<typeof import('node:fs')>()
  return { ...fs, watch: watch.mockImplementation(fs.watch) }
})

let folder: string
beforeEach(() => {
  folder = mkdtempSync(path.join(os.tmpdir(), 'quorvane-lock-'))
})
afterEach(() => rmSync(folder, { recursive: true, force: true }))

/** Another process that takes the lock as this module does and holds it until it is killed. */
async function otherProcess() {
  const script = `
    import Database from 'better-sqlite3'
    const lock = new Database(process.argv[1], { timeout: 0 })
    lock.exec('BEGIN EXCLUSIVE')
    console.log('held')
    setInterval(() => lock.open, 1000)`
  const child = spawn(
    process.execPath,
    ['--input-type=module', '-e', script, path.join(folder, 'instance.lock')],
    { stdio: ['ignore', 'pipe', 'inherit'] },
  )
  await once(child.stdout, 'data')
  return child
}

test('a lock held elsewhere is refused at once and free as soon as its process was killed', async () => {
  const other = await otherProcess()
  const lock = new InstanceLock()
  expect(lock.take(folder, () => {})).toBe(false)
  other.kill('SIGKILL')
  await once(other, 'exit')
  expect(lock.take(folder, () => {})).toBe(true)
})

test('whoever wants no window waits without a word', () => {
  const [first, unseen, shown] = [new InstanceLock(), new InstanceLock(), new InstanceLock()]
  first.take(folder, () => {})
  const bell = () => readFileSync(path.join(folder, 'second-launch'), 'utf8')
  expect([unseen.take(folder, () => {}, false), bell()]).toEqual([false, ''])
  expect([shown.take(folder, () => {}), bell()]).toEqual([false, String(process.pid)])
})

test.each([
  ['', false],
  ['no lock at all, but long enough to look like one '.repeat(20), true],
])('a lock file that holds %j keeps nobody out', (content, isKept) => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  writeFileSync(path.join(folder, 'instance.lock'), content)
  expect(new InstanceLock().take(folder, () => {})).toBe(true)
  expect(readdirSync(folder).some(name => name.includes('.damaged-'))).toBe(isKept)
})

test.each([
  ['', () => {}],
  [
    ', also where other programs hold all watchers',
    () =>
      watch.mockImplementationOnce(() => {
        throw Object.assign(new Error('EMFILE: too many open files, watch'), { code: 'EMFILE' })
      }),
  ],
])('the holder hears of a second launch, once however often that one tries%s', async (_, prepare) => {
  prepare()
  const [first, second] = [new InstanceLock(), new InstanceLock()]
  let heard = 0
  expect(first.take(folder, () => heard++)).toBe(true)
  for (let attempt = 0; attempt < 3; attempt++) expect(second.take(folder, () => {})).toBe(false)
  const launchAgain = () => {
    // Whoever only looks now and then misses a launch that comes before the first look.
    if (!heard) new InstanceLock().take(folder, () => {})
    return heard
  }
  await expect.poll(launchAgain, { timeout: 60_000 }).toBe(1)
  expect(first.take(folder, () => {})).toBe(true)
})
