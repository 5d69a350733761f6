import { expect, it } from 'vitest'
import { createRequests } from './request.ts'

/** Sends words whose answer gets lost when they end so, and tells the id by which the server knew them. */
function founder() {
  const requests = createRequests()
  const ids: string[] = []
  const say = (text: string, outcome: Promise<void> = Promise.resolve()) =>
    requests({ text }, async ({ requestId }) => {
      ids.push(requestId)
      await outcome
    }).catch(() => {})
  return { say, ids }
}
const lost = () => Promise.reject(new Error('socket hang up'))

it.each([
  ['the same words after a lost answer', ['go on', 'go on'], [0, 0]],
  ['other words after a lost answer', ['go on', 'stop', 'go on'], [0, 1, 2]],
])('keeps an id for one intent alone: %s', async (_, words, expected) => {
  const { say, ids } = founder()
  for (const text of words) await say(text, lost())
  expect(ids.map(id => ids.indexOf(id))).toEqual(expected)
})

it('takes words that were carried out for new ones when they are said again', async () => {
  const { say, ids } = founder()
  await say('go on')
  await say('go on')
  expect(ids[0]).not.toBe(ids[1])
})

it('knows a press too many, and what failed while something else was said', async () => {
  const { say, ids } = founder()
  let lose = () => {}
  const slow = new Promise<void>((_, reject) => {
    lose = () => reject(new Error('socket hang up'))
  })
  const first = [say('go on', slow), say('go on', slow)]
  await say('and then stop')
  lose()
  await Promise.all(first)
  await say('go on')
  expect(ids.map(id => ids.indexOf(id))).toEqual([0, 0, 2, 0])
})
