import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  rmSync,
  symlinkSync,
  utimesSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { leaveSnap } from './snap-terminal.ts'

const SNAPS = 'snap/code/211/.local/share'
const USUAL = '.local/share'

/** A home folder with a company in each of the places; the snap's newest folders have a second name. */
function homeWith(...places: string[]) {
  const home = mkdtempSync(path.join(tmpdir(), 'home-'))
  onTestFinished(() => rmSync(home, { recursive: true, force: true }))
  mkdirSync(path.join(home, 'snap/code/211'), { recursive: true })
  symlinkSync('211', path.join(home, 'snap/code/current'))
  for (const place of places) {
    mkdirSync(path.join(home, place, 'quorvane-server'), { recursive: true })
    writeFileSync(path.join(home, place, 'quorvane-server/records'), place)
  }
  return home
}

test.each<[string, { begun: string[]; terminal?: string; isInUse?: boolean; found: string | undefined }]>([
  ['comes home from the snap’s terminal', { begun: [SNAPS], terminal: SNAPS, found: SNAPS }],
  ['comes home from any other', { begun: [SNAPS], found: SNAPS }],
  ['stays while it is open', { begun: [SNAPS], terminal: SNAPS, isInUse: true, found: SNAPS }],
  ['is shared with another terminal', { begun: [SNAPS], isInUse: true, found: SNAPS }],
  ['stays in the snap beside another at home', { begun: [SNAPS, USUAL], terminal: SNAPS, found: SNAPS }],
  ['stays at home beside another in the snap', { begun: [SNAPS, USUAL], found: USUAL }],
  ['is found at home from the snap’s terminal', { begun: [USUAL], terminal: SNAPS, found: USUAL }],
  ['stays where the founder wants it', { begun: [SNAPS, 'mine'], terminal: 'mine', found: 'mine' }],
])('a company %s', async (_, { begun, terminal, isInUse = false, found }) => {
  const home = homeWith(...begun)
  const env: NodeJS.ProcessEnv = terminal ? { XDG_DATA_HOME: path.join(home, terminal) } : {}
  await leaveSnap(env, home, async () => isInUse)
  const place = env.XDG_DATA_HOME ?? path.join(home, USUAL)
  expect(readFileSync(path.join(place, 'quorvane-server/records'), 'utf8')).toBe(found)
})

test.each([
  ['home', 1, USUAL],
  ['the snap', 3, SNAPS],
])('of two copies the one in %s is used that was open last', async (_, usedInSnap, found) => {
  const home = homeWith(SNAPS, USUAL)
  for (const [place, used] of [
    [SNAPS, usedInSnap],
    [USUAL, 2],
  ] as const) {
    const folder = path.join(home, place, 'quorvane-server')
    writeFileSync(path.join(folder, 'server-key'), 'the same')
    utimesSync(folder, used, used)
  }
  const env: NodeJS.ProcessEnv = { XDG_DATA_HOME: path.join(home, SNAPS) }
  await leaveSnap(env, home, async () => false)
  expect(env.XDG_DATA_HOME ?? path.join(home, USUAL)).toBe(path.join(home, found))
})

test('a new company begins at home, and programs start with the system’s libraries', async () => {
  const home = homeWith()
  const env: NodeJS.ProcessEnv = {
    XDG_DATA_HOME: path.join(home, SNAPS),
    XDG_CONFIG_HOME: path.join(home, 'snap/code/211/.config'),
    GTK_PATH: '/snap/code/211/usr/lib/x86_64-linux-gnu/gtk-3.0',
    GTK_THEME: 'Yaru',
    CHROMIUM: '/snap/bin/chromium',
  }
  await leaveSnap(env, home, async () => false)
  expect(env).toEqual({ GTK_THEME: 'Yaru', CHROMIUM: '/snap/bin/chromium' })
  expect(existsSync(path.join(home, USUAL))).toBe(false)
})
