// Some signs look like marks and are none: the stars of packages/*/dist, the underscores of __init__.py, the ">" of
// ">= 95 %". A sign may go from a page only where it plainly marks.
import type { Element } from './nodes.ts'

/** A name or path goes on right before or after the words that would be marked. */
const WITHIN_BEFORE = /[\p{Lu}\p{Ll}\p{N}/\\.@$=-]$/u
const WITHIN_AFTER = /^(?:[\p{Lu}\p{Ll}\p{N}\\@$=]|[.:-][\p{L}\p{N}*])/u
/** They are a piece of a path themselves, or a name as programs have them. */
const IS_NAME = /^[*~]+[/\\.]|[/\\][*~]+$|^__\w+__$/

/** What stands around emphasised words in a text, where it doesn't plainly emphasise them. */
export function unplainMark(source: string, { tagName, position }: Element): string | null {
  const [start, end] = [position!.start.offset!, position!.end.offset!]
  const own = source.slice(start, end)
  const before = source.slice(Math.max(start - 1, 0), start)
  const after = source.slice(end, end + 2)
  const mark = own.slice(0, tagName === 'em' || /^~(?!~)/.test(own) ? 1 : 2)
  const isPath = mark === '*' && after.startsWith('/')
  return isPath || WITHIN_BEFORE.test(before) || WITHIN_AFTER.test(after) || IS_NAME.test(own) ? mark : null
}

/** A quote begins a line of its own, and not in the midst of a sentence, where ">" is meant as "more than". */
export function isQuoteAt(source: string, start: number): boolean {
  if (!/^>(?:[ \t>]|$)/m.test(source.slice(start, start + 2))) return false
  const line = source.lastIndexOf('\n', start - 1) + 1
  if (/[^\s>]/.test(source.slice(line, start))) return false
  const above = line ? source.slice(source.lastIndexOf('\n', line - 2) + 1, line).trim() : ''
  return !/^[^#|<>].*[\p{L}\p{N},]$/u.test(above)
}
