/*
 * Exercises the working tree on real temporary folders: what a snapshot sees, how two snapshots
 * differ, how the context is locked and released, and which files a checkpoint scan takes or
 * refuses. The path lists are shared, so the same ignored and protected names are put before both
 * the snapshot and the scan.
 */
import { chmodSync, mkdirSync, readdirSync, statSync, symlinkSync, utimesSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { temporaryFolder, writeFiles } from '../testing/project.ts'
import { lockWorkspaceContext, restoreContextWritable } from './context-lock.ts'
import { scanWorkspace } from './scan.ts'
import { changedPathsBetween, sameSnapshot, snapshotWorkspace } from './snapshot.ts'

const AUTHORED = ['screens/Home.tsx', 'styles/app.css']
/**
 * The entries meet different rules: a leading dot, two excluded folder names, and two forms of
 * temporary name.
 */
const IGNORED = ['screens/.draft', 'node_modules/a/b.js', 'projections/x', 'draft.tmp', 'x.tmp-1']
/**
 * The hidden name and the `.tmp` name are here because the ignore rules apply to the editable
 * scope alone; a protected snapshot must still report them.
 */
const PROTECTED = ['.quorvane/context/a.md', '.quorvane/.hidden', 'references/b.tmp']

function tree(paths: string[]): string {
  const root = temporaryFolder()
  // Each file contains its own path, so `a`, `b` and `c` are one byte each.
  writeFiles(root, Object.fromEntries(paths.map(path => [path, path])))
  return root
}

test('looks at what an author may change, or at what the host put there', () => {
  const root = tree([...AUTHORED, ...IGNORED, ...PROTECTED])
  // The link is recorded as itself and not followed; otherwise the host's files would turn up
  // under `screens/link`.
  symlinkSync(join(root, '.quorvane'), join(root, 'screens', 'link'))
  const editable = snapshotWorkspace(root, 'editable')
  expect([...editable.keys()].sort()).toEqual(['screens/Home.tsx', 'screens/link', 'styles/app.css'])
  expect(editable.get('screens/link')).toBe('symlink')
  expect([...snapshotWorkspace(root, 'protected').keys()].sort()).toEqual([...PROTECTED].sort())
  expect(snapshotWorkspace(join(root, 'nowhere'), 'protected').size).toBe(0)
})

test('sees changed, added and removed paths by size and time', () => {
  const root = tree(['a', 'b', 'c'])
  const before = snapshotWorkspace(root, 'editable')
  expect(sameSnapshot(before, snapshotWorkspace(root, 'editable'))).toBe(true)
  // The size stays at one byte, so only the time can give this change away.
  utimesSync(join(root, 'c'), 1, 1)
  writeFileSync(join(root, 'd'), '')
  const after = snapshotWorkspace(root, 'editable')
  // Taking the entry out of the map stands for a deleted file. Both maps then hold three paths, so
  // `sameSnapshot` can't answer from the sizes and has to compare the entries.
  after.delete('a')
  expect(changedPathsBetween(before, after)).toEqual(['a', 'c', 'd'])
  expect(sameSnapshot(before, after)).toBe(false)
})

test('makes the context read-only and gives back exactly what it took', () => {
  const root = tree([...PROTECTED, '.quorvane/canvases/a.json', 'references/deep/c'])
  const paths = [
    '.quorvane',
    '.quorvane/context',
    '.quorvane/context/a.md',
    'references/deep',
    'references/deep/c',
  ]
  const modes = () => paths.map(path => statSync(join(root, path)).mode & 0o777)
  chmodSync(join(root, 'references/deep/c'), 0o666)
  // The canvas registries lie beside the locked context, and their mode must come through the lock
  // untouched.
  chmodSync(join(root, '.quorvane/canvases'), 0o770)
  const before = modes()
  const undo = lockWorkspaceContext(root)
  expect(modes().every(mode => (mode & 0o222) === 0)).toBe(true)
  expect(statSync(join(root, '.quorvane/canvases')).mode & 0o777).toBe(0o770)
  undo()
  expect(modes()).toEqual(before)

  // The undo of this second lock is dropped on purpose, as happens when a run dies before reaching
  // it.
  lockWorkspaceContext(root)
  restoreContextWritable(root)
  expect(modes().every(mode => mode & 0o200)).toBe(true)
  // The first undo emptied its list when it ran, so calling it again changes nothing. A replay
  // would set the last file to 0o666; instead it keeps 0o644, which is the locked 0o444 plus the
  // owner's write bit.
  undo()
  expect(modes().at(-1)).toBe(0o644)
})

test('records the ordinary files of a tree and the canvas registries, nothing else', () => {
  const root = tree([
    ...AUTHORED,
    ...IGNORED,
    'references/b.txt',
    '.git/HEAD',
    '.env',
    '.quorvane/context/TOKENS.md',
    '.quorvane/native-author/log',
    '.quorvane/canvases/home.json',
    'screens/context/kept.md',
  ])
  // The scan answers in collation order, so both sides are sorted the plain way before comparing.
  // `screens/context/kept.md` stays because the context folder is left out by its whole path, not
  // by its name.
  expect(
    scanWorkspace(root)
      .map(file => file.path)
      .sort(),
  ).toEqual(
    ['.quorvane/canvases/home.json', 'references/b.txt', 'screens/context/kept.md', ...AUTHORED].sort(),
  )
})

const MIB = 1024 * 1024
// The link is named `node_modules` to show that links are refused before excluded folders are
// skipped.
test.each<[string, (root: string) => void, string]>([
  [
    'a link',
    root => symlinkSync('/tmp', join(root, 'node_modules')),
    'Workspace symlinks are not allowed: node_modules',
  ],
  [
    'large text',
    root => writeFileSync(join(root, 'a.md'), Buffer.alloc(11 * MIB)),
    'Checkpoint source file exceeds its size limit: a.md',
  ],
  [
    'a large picture',
    root => writeFileSync(join(root, 'a.PNG'), Buffer.alloc(33 * MIB)),
    'Checkpoint source file exceeds its size limit: a.PNG',
  ],
  [
    'a backslash in a name',
    root => writeFileSync(join(root, 'a\\b.txt'), ''),
    'Invalid checkpoint source path',
  ],
])('does not record %s', (_, make, refusal) => {
  const root = tree(['a.txt'])
  mkdirSync(join(root, 'empty'))
  // Eleven MiB pass for a picture, while the same size is refused for `a.md` above: the limit
  // depends on the path.
  writeFileSync(join(root, 'b.png'), Buffer.alloc(11 * MIB))
  // The tree is accepted first, so the later failure can only come from what `make` adds. The
  // empty folder adds no entry.
  expect(scanWorkspace(root)).toHaveLength(2)
  make(root)
  expect(() => scanWorkspace(root)).toThrow(refusal)
  expect(readdirSync(root)).toContain('a.txt')
})
