import { execFile } from 'node:child_process'
import { cpSync, mkdirSync, rmSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { promisify } from 'node:util'
import { build } from 'esbuild'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { validateWorkspaceCheckpoint } from '../../workspace/checkpoints/reads.ts'
import { scriptedAuthor } from '../testing/author.ts'
import { openStudio, openStudioIn } from '../testing/studio.ts'

const run = promisify(execFile)
// Below the repository, so that installed packages are found.
const folder = resolve('.cache', `killed-turn-${process.pid}`)
const worker = join(folder, 'worker.mjs')

beforeAll(async () => {
  mkdirSync(folder, { recursive: true })
  await build({
    entryPoints: [join(import.meta.dirname, 'turn-worker.ts')],
    outfile: worker,
    bundle: true,
    packages: 'external',
    // Our own packages are sources, which Node.js doesn't run as they are.
    alias: { '@quorvane/operating-contracts': resolve('packages/operating-contracts/index.ts') },
    platform: 'node',
    format: 'esm',
    tsconfig: resolve('tsconfig.node.json'),
  })
})
afterAll(() => rmSync(folder, { recursive: true, force: true }))

test('a turn that ends with its process in any phase costs no checkpoint, and its work can be kept', async () => {
  const { project, store } = openStudio()
  const { id } = await project({ 'screens/Home.tsx': 'export default () => <h1>First</h1>' })
  const take = async (at: number) => {
    const root = join(folder, String(at))
    cpSync(store.root, root, { recursive: true })
    const ended = await run(process.execPath, [worker, root, id, String(at)]).catch(error => error)
    return { root, moments: String(ended.stdout).trim().split('\n'), signal: ended.signal }
  }

  const { moments } = await take(0)
  expect(moments.at(-1)).toBe('workspace-done')
  const ends = moments.map((_, index) => index + 1)
  const wrong: unknown[] = []
  const endOneByOne = async () => {
    for (let at = ends.shift(); at; at = ends.shift()) {
      const { root, signal } = await take(at)
      const { runAuthor } = scriptedAuthor({})
      const { store, studio } = openStudioIn(root, { runAuthor })
      store.recoverInterruptedDrafts()
      const { draft, headCheckpoint } = store.requireSet(id)
      // Once the head has moved, the turn is done whatever it still had to tell.
      const isDone = headCheckpoint === 2
      validateWorkspaceCheckpoint(store, id, headCheckpoint!)
      const wasWorking = moments.slice(0, at).includes('author')
      const found = [signal, isDone || draft?.status, (await studio.keepDraft(id)).ok]
      const wanted = ['SIGKILL', isDone || (wasWorking ? 'recoverable' : draft?.status), true]
      if (String(found) !== String(wanted)) wrong.push([moments[at - 1], found])
      const page = await studio.readPage(id, 'board:canvas')
      if (!page.includes(moments.slice(0, at).includes('written') ? '"Second"' : '"First"'))
        wrong.push([moments[at - 1], 'lost the work'])
      const next = await studio.generate({ requestId: 'b', projectId: id, instruction: 'Go on' })
      if (!next.ok) wrong.push([moments[at - 1], next])
    }
  }
  await Promise.all([endOneByOne(), endOneByOne(), endOneByOne()])
  expect(wrong).toEqual([])
})
