/*
 * Logs a change once, then repeats it on fresh copies, each ended by SIGKILL at a different file
 * change. Every copy is then opened in this process and must look as it did before the change or
 * after it. Four loops share the list of moments, and what went wrong is gathered so that one run
 * reports it all.
 */
import { rmSync } from 'node:fs'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { WorkspaceStore } from '../store/workspace-store.ts'
import { everyChange, type FileOperation, Harness } from './harness.ts'
import { changes, describe, leftovers } from './scenarios.ts'

const harness = new Harness()
beforeAll(() => harness.start())
afterAll(() => harness.stop())

const PROCESSES = 4
const CAN_STOP_HALF_WAY = ['writeFileSync', 'rmSync']

// One process for each moment: a busy machine takes minutes.
test.each(everyChange)(
  'a process that ends anywhere in "%s" leaves the old or the new state, and a store that opens without help',
  async change => {
    const operations = await harness.ask<FileOperation[]>('logged', harness.copy(), change)
    const states = [harness.before, harness.after(change)]
    // The filter comes before the numbering because `faults.mjs` counts only changes when it
    // kills: the third change is `at` 3, however many reads came before.
    const ends = operations
      .filter(operation => operation.isChange)
      .flatMap(({ name }, index) => [
        { kind: 'kill', at: index + 1, name },
        ...(CAN_STOP_HALF_WAY.includes(name) ? [{ kind: 'half', at: index + 1, name }] : []),
      ])
    expect(ends.length).toBeGreaterThan(1)

    const wrong: string[] = []
    const endOneByOne = async () => {
      for (let end = ends.pop(); end; end = ends.pop()) {
        const root = harness.copy()
        const ended = harness.ask('interrupted', root, change, end.kind, end.at)
        // A run that finished would resolve here, so the rejection proves that the moment was
        // reached.
        await expect(ended).rejects.toMatchObject({ signal: 'SIGKILL' })
        const store = new WorkspaceStore(root)
        const found = describe(store)
        const left = leftovers(store)
        const moment = `${end.kind} at ${end.at} ${end.name}`
        if (!states.includes(found)) wrong.push(`${moment}: ${found}`)
        if (left.length) wrong.push(`${moment} left ${left}`)
        // Shows that the store still accepts changes. After a completed `delete` there may be no
        // project left for `rename` to find.
        if (change !== 'delete') changes.rename(store)
        rmSync(root, { recursive: true, force: true })
      }
    }
    await Promise.all(Array.from({ length: PROCESSES }, endOneByOne))
    expect(wrong).toEqual([])
  },
  300_000,
)
