/*
 * Checks when BuildMemory hands a remembered build back and when it drops it, with real files in a
 * temporary folder. Each case keeps a build, changes something on disk or in the memory, and looks
 * at what recall answers.
 */
import { renameSync, rmSync, utimesSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { temporaryFolder, writeFiles } from '../testing/project.ts'
import { BuildMemory } from './build-memory.ts'

/**
 * A start ten seconds ahead makes files written just now count as settled; otherwise keep would
 * store nothing.
 */
const later = () => Date.now() + 10_000

test.each<[string, boolean, (root: string) => void]>([
  ['nothing', true, () => {}],
  ['a file that it was not built from', true, root => writeFileSync(join(root, 'other/b.ts'), 'c')],
  ['its source', false, root => writeFileSync(join(root, 'kit/index.ts'), 'b')],
  [
    'its source, under the old time',
    false,
    root => {
      writeFileSync(join(root, 'kit/index.ts'), 'b')
      // Size and modification time are now as before, so something else must give the change away.
      utimesSync(join(root, 'kit/index.ts'), 1, 1)
    },
  ],
  [
    'its source, by a rename',
    false,
    root => {
      writeFileSync(join(root, 'next'), 'b')
      // The folder lists the same names as before, so only the file's own version can differ.
      renameSync(join(root, 'next'), join(root, 'kit/index.ts'))
    },
  ],
  ['a file that an import would mean instead', false, root => writeFileSync(join(root, 'kit.ts'), 'b')],
  ['its source being gone', false, root => rmSync(join(root, 'kit/index.ts'))],
])('after a change of %s, a build still holds: %s', (_, holds, change) => {
  const root = temporaryFolder()
  writeFiles(root, { 'kit/index.ts': 'a', 'other/b.ts': 'b' })
  utimesSync(join(root, 'kit/index.ts'), 1, 1)
  const memory = new BuildMemory<string>(100)
  memory.keep('a', later(), [join(root, 'kit/index.ts')], 'built', 1)
  // Proves that the build was kept; without this, the cases that expect undefined would pass for
  // nothing.
  expect(memory.recall('a')).toBe('built')
  change(root)
  expect(memory.recall('a')).toBe(holds ? 'built' : undefined)
})

test('a build of a file that changed a moment ago is not trusted', () => {
  const root = temporaryFolder()
  writeFiles(root, { 'a.ts': 'a' })
  const memory = new BuildMemory<string>(100)
  memory.keep('a', Date.now(), [join(root, 'a.ts')], 'built', 1)
  expect(memory.recall('a')).toBeUndefined()
})

test('the builds that were used least lately make room', () => {
  const memory = new BuildMemory<string>(3)
  for (const key of ['a', 'b', 'c']) memory.keep(key, 0, [], key, 1)
  // Recall moves `a` behind `b` and `c`, so `d`, which brings the size to 4 of 3, pushes out `b`.
  memory.recall('a')
  memory.keep('d', 0, [], 'd', 1)
  expect(['a', 'b', 'c', 'd'].filter(key => memory.recall(key))).toEqual(['a', 'c', 'd'])
})
