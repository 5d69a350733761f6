import type { Kept } from './stored-letter.ts'

type Test = (letter: Kept, uid: number) => boolean

export const isIn = (set: string, uid: number, last: number) =>
  set.split(',').some(range => {
    const [from = 0, to = from] = range.split(':').map(end => (end === '*' ? last : Number(end)))
    // A range goes both ways, so "9:*" finds the last letter also when there are only three.
    return uid >= Math.min(from, to) && uid <= Math.max(from, to)
  })

/** As much of IMAP's `SEARCH` as is asked for. */
export function searched(wanted: string, last: number): Test {
  const words = [...wanted.matchAll(/"((?:[^"\\]|\\.)*)"|[()]|[^\s()"]+/g)].map(
    ([all, text]) => text?.replace(/\\(.)/g, '$1') ?? all,
  )
  const next = () => words.shift() ?? ''
  const has = (name: string): Test => {
    const word = next().toLowerCase()
    return ({ head }) => (head[name] ?? '').toLowerCase().includes(word)
  }
  const either =
    (one: Test, other: Test): Test =>
    (letter, uid) =>
      one(letter, uid) || other(letter, uid)
  const every =
    (tests: Test[]): Test =>
    (letter, uid) =>
      tests.every(test => test(letter, uid))
  function key(): Test {
    const word = next().toUpperCase()
    switch (word) {
      case '(': {
        const inner: Test[] = []
        while (words.length && words[0] !== ')') inner.push(key())
        next()
        return every(inner)
      }
      case 'OR':
        return either(key(), key())
      case 'ALL':
        return () => true
      case 'FROM':
      case 'TO':
        return has(word.toLowerCase())
      case 'HEADER':
        return has(next().toLowerCase())
    }
    const given = next()
    switch (word) {
      case 'UID':
        return (_, uid) => isIn(given, uid, last)
      case 'SINCE':
        return ({ at }) => at >= new Date(`${given} UTC`)
      case 'X-GM-THRID':
        return ({ thread }) => thread === given
      case 'X-GM-RAW': {
        const label = /^label:"(.*)"$/.exec(given)?.[1]?.toLowerCase()
        if (label) return ({ labels }) => labels.some(one => one.toLowerCase() === label)
      }
    }
    throw new Error(`This mailbox knows no ${word} ${given}.`)
  }
  const all: Test[] = []
  while (words.length) all.push(key())
  return every(all)
}
