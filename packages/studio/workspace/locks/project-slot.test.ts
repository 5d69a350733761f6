/*
 * Checks the queue that `whenProjectIsFree` keeps for each tree: its order, its independence from
 * other trees, and what failure or cancelling does to those behind.
 */
import { setImmediate } from 'node:timers/promises'
import { expect, test } from 'vitest'
import { isProjectBusy, whenProjectIsFree } from './project-slot.ts'

test('work on one tree runs one after another, also after a failure; other trees do not wait', async () => {
  const log: string[] = []
  const work =
    (name: string, fails = false) =>
    async () => {
      log.push(`${name} starts`)
      // Giving up the turn between the two entries lets other work cut in, if the queue allowed
      // it.
      await setImmediate()
      log.push(`${name} ends`)
      if (fails) throw new Error(name)
    }
  const first = whenProjectIsFree('/a', work('first', true))
  const second = whenProjectIsFree('/a', work('second'))
  const other = whenProjectIsFree('/b', work('other'))
  await expect(first).rejects.toThrow('first')
  await Promise.all([second, other])
  expect(log.filter(line => !line.startsWith('other'))).toEqual([
    'first starts',
    'first ends',
    'second starts',
    'second ends',
  ])
  expect(log.indexOf('other starts')).toBeLessThan(log.indexOf('first ends'))
  // A tree is freed in a step after its work has settled, so the check waits one more turn.
  await setImmediate()
  expect([isProjectBusy('/a'), isProjectBusy('/b')]).toEqual([false, false])
})

test('work that is cancelled while it waits never runs, and holds up nobody', async () => {
  let finish = () => {}
  const first = whenProjectIsFree('/a', () => new Promise<void>(done => (finish = done)))
  const cancel = new AbortController()
  let ran = false
  const second = whenProjectIsFree(
    '/a',
    async () => {
      ran = true
    },
    cancel.signal,
  )
  // This waits for the cancelled work, not directly for the first, so it would hang if cancelling
  // broke the chain.
  const third = whenProjectIsFree('/a', async () => 'third')
  cancel.abort(new Error('Cancelled.'))
  await expect(second).rejects.toThrow('Cancelled.')
  await setImmediate()
  // The first work still runs when the second has already failed, so cancelling doesn't wait for
  // the tree.
  finish()
  await first
  expect(await third).toBe('third')
  expect(ran).toBe(false)
})
