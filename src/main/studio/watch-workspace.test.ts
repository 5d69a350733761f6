/*
 * Runs the watch on real files in a temporary folder and collects each report as one entry of
 * `told`. The tests cover what is gathered into a report, what is left out, and what happens after
 * a rename or a close. Their waits are longer than the quiet time in use, so a further report
 * would have arrived by the time they check.
 */
import { mkdirSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { expect, onTestFinished, test } from 'vitest'
import { temporaryFolder } from '../testing/start-application.ts'
import { watchWorkspace } from './watch-workspace.ts'

async function watched(options?: { debounceMs: number }) {
  // The hidden folder above shows that only names below the root decide what is ignored.
  const root = path.join(temporaryFolder(), '.hidden-parent/workspace')
  const write = (file: string, text = String(Math.random())) => {
    mkdirSync(path.dirname(path.join(root, file)), { recursive: true })
    writeFileSync(path.join(root, file), text)
  }
  // Both files stand before the watch does, so a later write is a change and a removal has
  // something to remove.
  write('screens/Home.tsx')
  write('lib/old.css')
  const told: string[][] = []
  const watch = watchWorkspace(root, paths => told.push(paths), options)
  onTestFinished(() => watch.close())
  // Without this, the first writes of a test could pass for initial files, which aren't told.
  await watch.ready
  return { root, write, told, watch }
}

test('a burst of changes is told once, sorted, without folders and hidden files', async () => {
  // Longer than a busy machine makes any of these steps.
  const { root, write, told } = await watched({ debounceMs: 700 })
  for (let times = 0; times < 20; times++) {
    write('screens/Home.tsx')
    await wait(5)
  }
  // These four are left out: each path, taken from the root, has a part that begins with a dot,
  // and `..` is such a part too.
  write('.quorvane/context/TOKENS.md')
  write('../set.json')
  write('../checkpoints/1.json')
  write('screens/.draft.tsx')
  write('new/deep/Card.tsx')
  mkdirSync(path.join(root, 'empty'))
  rmSync(path.join(root, 'lib/old.css'))
  await expect.poll(() => told).toEqual([['lib/old.css', 'new/deep/Card.tsx', 'screens/Home.tsx']])
  await wait(800)
  expect(told).toHaveLength(1)
})

test('files that are replaced by a rename, as agents and restores do, stay watched', async () => {
  const { root, write, told } = await watched()
  const isTold = async () => {
    await expect.poll(() => told).toContainEqual(['screens/Home.tsx'])
    // What is told late, and in two parts, belongs to the same change.
    await wait(200)
    // `splice(0)` also empties `told`, so the next round can't pass on an old report.
    expect(told.splice(0).flat()).not.toContain('.next')
  }
  for (let times = 1; times <= 3; times++) {
    write('.next')
    renameSync(path.join(root, '.next'), path.join(root, 'screens/Home.tsx'))
    await isTold()
  }
  // An ordinary write after three replacements shows that the watch follows the path, not the
  // first file that stood there.
  write('screens/Home.tsx')
  await isTold()
})

test('a closed watch tells nothing more', async () => {
  const { write, told, watch } = await watched()
  write('screens/Home.tsx')
  // Closes within the quiet time, so the report that may be pending has to be dropped.
  await watch.close()
  await wait(250)
  expect(told).toEqual([])
})
