import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  realpathSync,
  rmSync,
  symlinkSync,
  utimesSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { Store } from '../store/store.ts'
import { leaveSnap } from './snap-terminal.ts'

const SNAPS = 'snap/code/211/.local/share'
const USUAL = '.local/share'

/** A home folder with a company in each of the places; the snap's newest folders have a second name. */
function homeWith(...places: string[]) {
  const home = realpathSync(mkdtempSync(path.join(tmpdir(), 'home-')))
  onTestFinished(() => rmSync(home, { recursive: true, force: true }))
  mkdirSync(path.join(home, 'snap/code/211'), { recursive: true })
  symlinkSync('211', path.join(home, 'snap/code/current'))
  for (const place of places) {
    mkdirSync(path.join(home, place, 'quorvane-server'), { recursive: true })
    writeFileSync(path.join(home, place, 'quorvane-server/name'), place)
  }
  return home
}

/** Which company Quorvane then opens, and where. */
const opened = (env: NodeJS.ProcessEnv, home: string) => {
  const place = realpathSync(env.XDG_DATA_HOME ?? path.join(home, USUAL))
  return [readFileSync(path.join(place, 'quorvane-server/name'), 'utf8'), path.relative(home, place)]
}

interface Case {
  begun: string[]
  terminal?: string
  isOpen?: boolean
  opens: [company: string, place: string]
}
test.each<[string, Case]>([
  ['comes home from the snap’s terminal', { begun: [SNAPS], terminal: SNAPS, opens: [SNAPS, USUAL] }],
  ['comes home from any other', { begun: [SNAPS], opens: [SNAPS, USUAL] }],
  ['stays while it is open', { begun: [SNAPS], terminal: SNAPS, isOpen: true, opens: [SNAPS, SNAPS] }],
  ['is shared with another terminal', { begun: [SNAPS], isOpen: true, opens: [SNAPS, SNAPS] }],
  ['stays beside another at home', { begun: [SNAPS, USUAL], terminal: SNAPS, opens: [SNAPS, SNAPS] }],
  ['stays at home beside another', { begun: [SNAPS, USUAL], opens: [USUAL, USUAL] }],
  ['is found at home from the snap’s terminal', { begun: [USUAL], terminal: SNAPS, opens: [USUAL, USUAL] }],
  ['stays where the founder wants it', { begun: [SNAPS, 'mine'], terminal: 'mine', opens: ['mine', 'mine'] }],
])('a company %s', (_, { begun, terminal, isOpen, opens }) => {
  const home = homeWith(...begun)
  if (isOpen) {
    const records = new Store(path.join(home, SNAPS, 'quorvane-server'), () => new Date())
    onTestFinished(() => records.close())
  }
  const env: NodeJS.ProcessEnv = terminal ? { XDG_DATA_HOME: path.join(home, terminal) } : {}
  leaveSnap(env, home)
  expect(opened(env, home)).toEqual(opens)
})

test.each([
  ['home', 1, USUAL],
  ['the snap', 3, SNAPS],
])('of two copies the one in %s is used that was open last', (_, usedInSnap, found) => {
  const home = homeWith(SNAPS, USUAL)
  for (const [place, used] of [
    [SNAPS, usedInSnap],
    [USUAL, 2],
  ] as const) {
    const folder = path.join(home, place, 'quorvane-server')
    writeFileSync(path.join(folder, 'server-key'), 'a'.repeat(64))
    utimesSync(folder, used, used)
  }
  const env: NodeJS.ProcessEnv = { XDG_DATA_HOME: path.join(home, SNAPS) }
  leaveSnap(env, home)
  expect(opened(env, home)).toEqual([found, found])
})

test('a company that can’t come home is used where it lies, from any terminal', () => {
  const home = homeWith(SNAPS)
  writeFileSync(path.join(home, '.local'), 'in the way')
  const env: NodeJS.ProcessEnv = {}
  leaveSnap(env, home)
  expect(opened(env, home)).toEqual([SNAPS, SNAPS])
})

test('a new company begins at home, and programs start with the system’s libraries', () => {
  const home = homeWith()
  const env: NodeJS.ProcessEnv = {
    XDG_DATA_HOME: path.join(home, SNAPS),
    GTK_PATH: '/snap/code/211/usr/lib/x86_64-linux-gnu/gtk-3.0',
    GTK_THEME: 'Yaru',
    CHROMIUM: '/snap/bin/chromium',
  }
  leaveSnap(env, home)
  expect(env).toEqual({ GTK_THEME: 'Yaru', CHROMIUM: '/snap/bin/chromium' })
  expect(existsSync(path.join(home, USUAL))).toBe(false)
})
