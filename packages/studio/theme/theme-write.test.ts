/*
 * Checks that a theme, stored as a stylesheet and a metadata file, stays a matching pair when file
 * calls fail or a write stops halfway. The main tests make a write fail at its first file call,
 * then at its second, and so on, and read the result through a fresh store each time. Later tests
 * lay out the files of an interrupted write by hand and check which pair the next read picks. The
 * last ones cover the exact stored bytes and how damaged settings and promotions are set aside.
 * Each test gets its own temporary root.
 */
import fs from 'node:fs'
import { syncBuiltinESMExports } from 'node:module'
import os from 'node:os'
import path from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { StudioStore } from './studio-store.ts'
import { exampleTheme } from './testing/example-theme.ts'

const older = exampleTheme()
const newer = exampleTheme([], '#cc5533')

let root: string
let store: StudioStore
beforeEach(() => {
  root = fs.mkdtempSync(path.join(os.tmpdir(), 'theme-'))
  store = new StudioStore(root)
})
afterEach(() => fs.rmSync(root, { recursive: true }))

const CHANGING = [
  'openSync',
  'writeSync',
  'fsyncSync',
  'renameSync',
  'rmSync',
  'mkdirSync',
  'readFileSync',
] as const

/** Lets every call that touches a file fail that `failing` names by its number; gives the number of calls made. */
function withFailures(failing: (call: number) => boolean, run: () => void): number {
  const real = CHANGING.map(name => [name, fs[name]] as const)
  let calls = 0
  for (const [name, operation] of real)
    Object.assign(fs, {
      // The number counts calls across all replaced functions together, and a failing call throws
      // before the real operation runs, so it leaves no trace on disk.
      [name]: (...args: unknown[]) => {
        calls++
        if (failing(calls)) throw Object.assign(new Error(`${name} failed`), { code: 'EIO' })
        return Reflect.apply(operation, fs, args)
      },
    })
  // Named imports of `node:fs` don't follow changes to the `fs` object by themselves. Without
  // this, a module that imports `openSync` by name would go on calling the real one.
  syncBuiltinESMExports()
  try {
    run()
  } finally {
    Object.assign(fs, Object.fromEntries(real))
    syncBuiltinESMExports()
  }
  return calls
}

function write(theme: typeof older): boolean {
  try {
    store.writeThemeState(theme.css, theme.metadata)
    return true
  } catch {
    return false
  }
}

const revision = () => new StudioStore(root).readThemeState()?.metadata.revision
/**
 * Names that are neither a theme file nor a dot-prefixed `.tmp` file. The marker of `mark` counts
 * as a leftover, so an empty list also proves that it is gone.
 */
const leftovers = () => fs.readdirSync(root).filter(name => !/^theme\.(css|json)$|^\..*\.tmp$/.test(name))

const FAULTS = {
  'one call fails': (n: number) => (call: number) => call === n,
  'everything fails from one call on, as when the process is killed': (n: number) => (call: number) =>
    call >= n,
  'four calls in a row fail': (n: number) => (call: number) => call >= n && call < n + 4,
}

for (const [name, fault] of Object.entries(FAULTS))
  for (const before of [older, null])
    test(`${name}, ${before ? 'replacing a theme' : 'writing the first theme'}: old or new, never neither`, () => {
      let survived = false
      for (let n = 1; !survived; n++) {
        fs.rmSync(root, { recursive: true })
        store = new StudioStore(root)
        if (before) write(before)
        let written = false
        // A run that made fewer than n calls never reached its fault, so every earlier position
        // has been tried. If a write makes 12 calls, the loop ends at n = 13.
        survived =
          withFailures(fault(n), () => {
            written = write(newer)
          }) < n
        // Read through a new store with the real functions back in place, as after a restart, so
        // nothing remembered in memory can hide what is on disk.
        const found = revision()
        const where = `call ${n}`
        if (written) expect(found, where).toBe(newer.metadata.revision)
        else expect([before?.metadata.revision, newer.metadata.revision], where).toContain(found)
        // After a single failure, a write that reports failure must have left the old theme, or
        // none if there was none. The harsher faults may leave either one.
        if (name === 'one call fails' && !written) expect(found, where).toBe(before?.metadata.revision)
        // The next read has cleaned up, and the same write now works.
        expect(write(newer), where).toBe(true)
        expect([revision(), leftovers()], where).toEqual([newer.metadata.revision, []])
      }
    })

const place = (theme: typeof older, ending: string) => {
  fs.writeFileSync(path.join(root, `theme.css${ending}`), theme.css)
  fs.writeFileSync(path.join(root, `theme.json${ending}`), JSON.stringify(theme.metadata))
}
const mark = () => fs.writeFileSync(path.join(root, 'theme.css.transaction.json'), '{}')

test.each([
  ['the new pair is whole', ['.next', ''], newer, []],
  ['only the current pair is whole', ['', '.broken'], older, ['theme.css.broken', 'theme.json.broken']],
  ['only the replaced pair is left', ['.previous'], older, []],
] as const)('an interrupted write: %s', (_, [first, second], expected, left) => {
  // Only `.next` files hold the newer theme, so the revision found tells which pair was chosen.
  place(first === '.next' ? newer : older, first)
  if (second !== undefined) place(older, second)
  mark()
  expect(store.readThemeState()?.metadata.revision).toBe(expected.metadata.revision)
  expect(leftovers()).toEqual(left)
})

test('a marker without any whole pair leaves every file for a person to look at', () => {
  fs.writeFileSync(path.join(root, 'theme.css'), 'edited')
  mark()
  expect(store.readThemeState()).toBeNull()
  expect(fs.readdirSync(root).sort()).toEqual(['theme.css', 'theme.css.transaction.json'])
})

// The older stylesheet comes with the newer revision, and the write has to throw before it creates
// anything in the root.
test('a pair that does not belong together changes no file', () => {
  expect(() => store.writeThemeState(older.css, newer.metadata)).toThrow(
    'Theme stylesheet and metadata revision do not match',
  )
  expect(fs.readdirSync(root)).toEqual([])
})

test('the stored files', () => {
  write(older)
  expect(fs.readFileSync(path.join(root, 'theme.css'), 'utf8')).toBe(older.css)
  expect(fs.readFileSync(path.join(root, 'theme.json'), 'utf8')).toBe(
    `{
  "schemaVersion": 1,
  "revision": "${older.metadata.revision}",
  "updatedAt": "2026-12-01T10:00:00.000Z",
  "source": {
    "kind": "manual"
  },
  "fontFaces": []
}
`,
  )
})

test('damaged settings and promotions are kept under another name before they are replaced', () => {
  for (const damaged of ['{"model": "a"', '{"model": "b"']) {
    fs.writeFileSync(path.join(root, 'settings.json'), damaged)
    expect(store.readSettings({ none: true })).toEqual({ none: true })
    store.patchSettings({ activePages: { a: 1 } })
  }
  // `activePages` is replaced as a whole: `{ a: 1 }` from the loop is gone, not merged.
  store.patchSettings({ activePages: { b: 2 }, effort: 'high' })
  expect(store.readSettings(null)).toEqual({ activePages: { b: 2 }, effort: 'high' })
  expect(fs.readFileSync(path.join(root, 'settings.json.unreadable'), 'utf8')).toBe('{"model": "a"')
  expect(fs.readFileSync(path.join(root, 'settings.json.unreadable-2'), 'utf8')).toBe('{"model": "b"')

  // `[]` is valid JSON, yet it is set aside too: parsing alone doesn't make stored promotions
  // readable.
  fs.writeFileSync(path.join(root, 'promotions.json'), '[]')
  store.writePromotions([1])
  expect(store.readPromotions([])).toEqual([1])
  expect(fs.readFileSync(path.join(root, 'promotions.json.unreadable'), 'utf8')).toBe('[]')
})
