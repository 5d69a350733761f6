/*
 * Runs the store and the availability checks against real folders on disk. Every test gets a
 * temporary root with a small codebase in shop, while the registry's folder below data is left for
 * the store or the test to create. Results are read back through list and byId, which go to the
 * file again, and in places from the file itself. Damaged registries and misplaced links are put
 * on disk by hand before the store is asked.
 */
import { mkdirSync, readdirSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, describe, expect, test } from 'vitest'
import { temporaryFolder, writeFiles } from '../workspace/testing/project.ts'
import { codebaseRootAvailability, themeSourceAvailable } from './availability.ts'
import { CodebaseStore } from './codebase-store.ts'

let root: string
let shop: string
let folder: string
let store: CodebaseStore
beforeEach(() => {
  root = temporaryFolder()
  shop = join(root, 'shop')
  folder = join(root, 'data/accounts/a/company')
  store = new CodebaseStore(folder, join(root, 'data'))
  writeFiles(shop, {
    'src/theme.css': '',
    'src/theme/brand.tokens.json': '{}',
    'src/theme.json': '{}',
    'lib/a.TS': '',
  })
})

test('a folder is registered once, by whatever way it was reached', () => {
  // The link leads to the root that holds it, so again/shop is the same folder reached through a
  // link above it. The last part of that path is a real folder, which is why it is not refused as
  // a link.
  symlinkSync(root, join(root, 'again'))
  const added = store.add(`${shop}/`)
  expect(added).toEqual({
    id: expect.stringMatching(/^cb-[0-9a-f-]{36}$/),
    name: 'shop',
    path: shop,
    addedAt: expect.any(String),
    themeSources: [],
  })
  // Equality covers the id and the time as well, so a second reference made for the same folder
  // would fail here.
  expect(store.add(shop)).toEqual(added)
  expect(store.add(join(root, 'again/shop'))).toEqual(added)
  expect(JSON.parse(readFileSync(join(folder, 'codebases.json'), 'utf8'))).toEqual([added])
  expect([store.remove('cb-none'), store.remove(added.id), store.list()]).toEqual([false, true, []])
})

test.each([
  ['a link', 'link', 'Codebase reference cannot be a symlink'],
  ['a file', 'shop/src/theme.css', 'Codebase reference is unavailable'],
  ['nothing', 'none', 'Codebase reference is unavailable'],
])('%s is no codebase', (_, path, message) => {
  // The link is made for every row, though one row uses it. Its target is a valid codebase, so the
  // link alone is the reason for the refusal.
  symlinkSync(shop, join(root, 'link'))
  expect(() => store.add(join(root, path))).toThrow(message)
  expect(store.list()).toEqual([])
})

describe('theme sources', () => {
  let id: string
  const paths = () => store.byId(id)!.themeSources.map(({ kind, relativePath }) => `${kind} ${relativePath}`)
  beforeEach(() => {
    id = store.add(shop).id
  })

  test('are kept in order, each once and with its first time', () => {
    // The folder src is chosen twice and given before lib, so this one call covers both the
    // removal of doubles and the sorting.
    store.addThemeSources(id, 'directory', [join(shop, 'src'), join(shop, 'lib'), join(shop, 'src')])
    const first = store.byId(id)!.themeSources
    // The id is written out because it is derived from kind and path. A change to the derivation
    // shows here, before it makes stored sources invalid.
    expect(first[0]).toEqual({
      id: 'theme-1c4fe4858b0dc6b9',
      kind: 'directory',
      relativePath: 'lib',
      addedAt: expect.any(String),
    })
    // The folder lib is chosen a second time. The check against `first` further down then expects
    // its old entry, time included.
    store.addThemeSources(id, 'directory', [join(shop, 'src/theme'), join(shop, 'lib')])
    store.addThemeSources(id, 'file', [join(shop, 'lib/a.TS'), join(shop, 'src/theme/brand.tokens.json')])
    // Contents come before their folder: lib/a.TS before lib, and src/theme before src, which ends
    // the list because the other src paths lie in it.
    expect(paths()).toEqual([
      'file lib/a.TS',
      'directory lib',
      'file src/theme/brand.tokens.json',
      'directory src/theme',
      'directory src',
    ])
    expect(store.byId(id)!.themeSources).toEqual(expect.arrayContaining(first))
    store.removeThemeSource(id, first[0]!.id)
    expect(paths()).not.toContain('directory lib')
  })

  test.each([
    ['file', 'src/theme', 'Theme source must be a file'],
    ['directory', 'src/theme.css', 'Theme source must be a directory'],
    ['file', 'src/theme.json', 'Theme source has an unsupported file type'],
    ['file', 'src/none.css', 'Theme source is unavailable'],
    ['file', '../secret.css', 'Theme source is outside the codebase'],
    ['file', 'linked/theme.css', 'Theme source contains a symlink'],
    ['directory', '.', 'Choose a folder inside the codebase, not the codebase itself'],
  ] as const)('refuse the %s %s, and what was chosen with it', (kind, path, message) => {
    // Both files exist, the one behind the link and the one outside the shop, so these rows fail
    // for the link and the place and not for a missing file.
    symlinkSync(join(shop, 'src'), join(shop, 'linked'))
    writeFileSync(join(root, 'secret.css'), '')
    // A valid path leads the list in every row, so the empty result below proves that nothing is
    // saved when a later path is refused.
    const good = join(shop, kind === 'file' ? 'src/theme.css' : 'src')
    expect(() => store.addThemeSources(id, kind, [good, join(shop, path)])).toThrow(message)
    expect(paths()).toEqual([])
  })

  test('say whether they can still be read', () => {
    const reference = store.addThemeSources(id, 'file', [join(shop, 'src/theme.css')])
    const available = () => themeSourceAvailable(reference, reference.themeSources[0]!)
    expect(available()).toBe(true)
    rmSync(join(shop, 'src'), { recursive: true })
    expect(available()).toBe(false)
    writeFiles(root, { 'else/theme.css': '' })
    // The path src/theme.css leads to a real file again, but through a link, so it has to stay
    // unavailable.
    symlinkSync(join(root, 'else'), join(shop, 'src'))
    expect(available()).toBe(false)
    rmSync(shop, { recursive: true })
    expect([available(), codebaseRootAvailability(shop)]).toEqual([
      false,
      { available: false, reason: 'unavailable' },
    ])
  })
})

/**
 * The id is left out here and filled in by the row that needs a wrong one.
 */
const source = { kind: 'file', relativePath: 'a.css', addedAt: '2026-01-01' }
const reference = { id: 'cb-1', name: 'a', path: '/a', addedAt: '2026-01-01' }
// The number is how many references survive. In the row with two of one path, the second entry
// repeats the path and the third repeats the id cb-1, so the first alone remains.
test.each<[string, unknown, number]>([
  ['no list', { 0: reference }, 0],
  ['a reference without theme sources', [reference], 1],
  ['theme sources that are no list', [{ ...reference, themeSources: 'all' }], 0],
  ['a path that climbs', [{ ...reference, path: '/a/../b' }], 0],
  ['a time that is none', [{ ...reference, addedAt: 'yesterday' }], 0],
  ['two of one path', [reference, { ...reference, id: 'cb-2' }, { ...reference, path: '/b' }], 1],
  ['a theme source of another id', [{ ...reference, themeSources: [{ ...source, id: 'theme-0' }] }], 1],
])('reads what is valid of a registry with %s', (_, stored, count) => {
  writeFiles(folder, { 'codebases.json': JSON.stringify(stored) })
  expect(store.list()).toHaveLength(count)
  // No row holds a valid theme source, so the list stays empty even where the reference itself is
  // kept.
  expect(store.list().flatMap(({ themeSources }) => themeSources)).toEqual([])
})

test('an unreadable registry is kept under another name', () => {
  // The text breaks off inside a string and is no JSON. Listing gives nothing, and the next write
  // sets the old text aside before it puts a new registry in its place.
  writeFiles(folder, { 'codebases.json': '[{"id": "cb-' })
  expect(store.list()).toEqual([])
  store.add(shop)
  expect(readdirSync(folder).sort()).toEqual(['codebases.json', 'codebases.json.unreadable'])
  expect(readFileSync(join(folder, 'codebases.json.unreadable'), 'utf8')).toBe('[{"id": "cb-')
})

test.each([
  [
    'a linked folder',
    'Codebase registry cannot contain a symlink',
    () => symlinkSync(shop, join(root, 'data/accounts')),
  ],
  [
    'a file as folder',
    'Codebase registry has an invalid storage path',
    () => writeFileSync(join(root, 'data/accounts'), ''),
  ],
  [
    'a folder as file',
    'Codebase registry has an invalid storage path',
    () => mkdirSync(join(folder, 'codebases.json'), { recursive: true }),
  ],
])('%s is no place for the registry', (_, message, prepare) => {
  // The data folder is the storage root and has to exist before `prepare` puts an obstacle below
  // it. The last row creates the whole way down, with a directory where the registry file belongs.
  mkdirSync(join(root, 'data'))
  prepare()
  expect(() => store.list()).toThrow(message)
  // Adding meets the same error as listing because it reads the list before it writes.
  expect(() => store.add(shop)).toThrow(message)
})
