// What is wrong with an input, for its two kinds of readers. A schema's own sentences stand alone for both.
import { counted } from '@quorvane/operating-contracts'
import type { ZodError } from 'zod'

type Faults = Pick<ZodError, 'issues'>
type Issue = ZodError['issues'][number]

/** For agents and developers, who wrote the input themselves: the library's words, and the field's path. */
export const faultOf = (faults: Faults) =>
  firstFault(faults, issue => {
    const isTime = issue.code === 'invalid_format' && issue.format === 'datetime'
    // Most who write a time leave out its offset, and would only put a Z behind it.
    const message = isTime
      ? `${issue.message}: write it in full, with its offset, as in 2026-05-04T09:00:00+02:00`
      : issue.message
    return issue.path.length ? `${message} (${issue.path.join('.')})` : message
  })

/** For founders, who filled in a form. */
export const plainFaultOf = (faults: Faults) =>
  firstFault(faults, issue => `${fieldAt(issue.path)} ${ruleOf(issue)}.`)

function firstFault({ issues: [first] }: Faults, inWords: (issue: Issue) => string): string {
  if (!first) return 'This request is not valid.'
  const within = first.code === 'invalid_union' && nearest(first.errors)
  const issue = within ? { ...within, path: [...first.path, ...within.path] } : first
  return issue.message.endsWith('.') ? issue.message : inWords(issue)
}

/** Of the kinds that a value may have, the one that it misses least. */
const nearest = (kinds: Issue[][]) => kinds.toSorted((one, other) => one.length - other.length)[0]?.[0]

/** `contactName` is “Contact name”. */
function fieldAt(path: Issue['path']): string {
  const key = path.findLast(step => typeof step === 'string')
  if (!key) return 'This'
  const words = key.replace(/(?<=[a-z])[A-Z]/g, letter => ` ${letter.toLowerCase()}`)
  const name = `“${words.charAt(0).toUpperCase()}${words.slice(1)}”`
  return typeof path.at(-1) === 'number' ? `An entry of ${name}` : name
}

function ruleOf(issue: Issue): string {
  switch (issue.code) {
    case 'too_big':
      return limitOf(issue.origin, issue.inclusive === false ? 'less than' : 'at most', issue.maximum)
    case 'too_small':
      if (issue.minimum === 1 && (issue.origin === 'string' || issue.origin === 'array'))
        return 'can’t be empty'
      return limitOf(issue.origin, issue.inclusive === false ? 'more than' : 'at least', issue.minimum)
    case 'invalid_format':
      return `must be ${FORMATS[issue.format] ?? 'written in another way'}`
    case 'invalid_type':
      return issue.expected === 'int' ? 'must be a whole number' : 'is missing or not valid'
    default:
      return 'is not valid'
  }
}

const FORMATS: Partial<Record<string, string>> = {
  url: 'a web address, such as https://example.com',
  email: 'an email address, such as name@example.com',
  date: 'a date, written as YYYY-MM-DD',
  datetime: 'a date with a time',
}

function limitOf(origin: string, side: string, limit: number | bigint): string {
  if (origin === 'string') return `must have ${side} ${counted(Number(limit), 'character')}`
  if (origin === 'array') return `must have ${side} ${counted(Number(limit), 'entry', 'entries')}`
  return `must be ${side} ${limit}`
}
