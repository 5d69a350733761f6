/*
 * Runs changes in worker processes and checks how they treat the disk. The first test has the
 * worker fail one file operation after another and report what went wrong. The second replays the
 * log of an undisturbed change and keeps track of what a power cut could still lose at each step.
 */
import { dirname } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { everyChange, type FileOperation, Harness } from './harness.ts'

const harness = new Harness()
beforeAll(() => harness.start())
afterAll(() => harness.stop())

test.concurrent.each(everyChange)(
  'a full, busy or forbidden disk anywhere in "%s" gives a sentence, the old state and a retry that succeeds',
  async change => {
    const faulty = await harness.ask(
      'failing',
      harness.fixture,
      change,
      harness.before,
      harness.after(change),
    )
    expect(faulty).toEqual([])
  },
  300_000,
)

test.each(['create', 'commit', 'restore', 'organise', 'replace page', 'append', 'save image'] as const)(
  'a power cut in "%s" finds contents flushed before their names, and everything before the manifest moves',
  async change => {
    const operations = await harness.ask<FileOperation[]>('logged', harness.copy(), change)
    // Holds paths written but not yet flushed, as `names` holds new names whose folder wasn't
    // flushed.
    const contents = new Set<string>()
    const names = new Set<string>()
    /** What an interrupted operation is taken back by. */
    const notes = new Set<string>()
    for (const {
      name,
      paths: [first = '', second = ''],
    } of operations) {
      if (name === 'writeFileSync') contents.add(first)
      if (name === 'writeFileSync' && /set\.json\.[^/]*\.tmp$|moves\.json$/.test(first)) notes.add(first)
      if (name === 'fsyncSync') {
        // Flushing a file settles its contents; flushing a folder settles the names directly
        // inside it, hence the comparison with `dirname`.
        contents.delete(first)
        for (const path of names) if (dirname(path) === first) names.delete(path)
        for (const path of notes) if (dirname(path) === first) notes.delete(path)
      }
      if ((name !== 'renameSync' && name !== 'linkSync') || /\.lock$|lock-tmp/.test(second)) continue
      // A renamed folder takes its files along, so unflushed contents anywhere below it count as
      // well.
      expect([...contents].filter(path => path === first || path.startsWith(`${first}/`))).toEqual([])
      if (second.endsWith('/set.json')) expect([...contents, ...names]).toEqual([])
      // Moving files out to `old-0` or in from `new-0` must wait until the notes' folder is
      // flushed, or a cut could leave moved files without a record.
      if (/\/incoming-[^/]*\/(old|new)-\d+$/.test(first) || /\/incoming-[^/]*\/old-\d+$/.test(second))
        expect([...notes]).toEqual([])
      names.add(second)
    }
    expect(operations.some(({ name }) => name === 'fsyncSync')).toBe(true)
    // What was answered must still be there after the cut.
    expect([...names].filter(path => path.endsWith('/set.json'))).toEqual([])
  },
)
