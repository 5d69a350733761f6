// Agent tools hand their model only so much of an answer and cut the middle out of the rest: whoever then mends a
// document deletes what it never saw. Codex's models mostly read by scripts, which print an answer as JSON within JSON
// and are cut first, at 40,000 bytes; so that is what counts here.
import { z } from 'zod'

/** The longest answer that arrives whole, with what the tools write around it. */
export const LONGEST_ANSWER = 38_000
/** Leaves room for what is said beside it, such as a title. */
const PAGE = 30_000

export const bytesAsRead = (answer: unknown) => Buffer.byteLength(JSON.stringify(JSON.stringify(answer)))
/** Of a text, the quotation marks around it count once and not for each character. */
const QUOTES = bytesAsRead('')

/** A part of a text that may be too long to read at once, and where the next one begins; none after the last. */
export function pageFrom(text: string, offset: number): { content: string; nextOffset?: number } {
  let end = offset
  let bytes = 0
  // By whole characters: makers of agents refuse a text with half an emoji.
  for (const character of text.slice(offset, offset + PAGE)) {
    bytes += bytesAsRead(character) - QUOTES
    if (bytes > PAGE) break
    end += character.length
  }
  return { content: text.slice(offset, end), ...(end < text.length && { nextOffset: end }) }
}

/** What every reading tool takes besides its own input. */
export const pageInput = z.object({
  offset: z
    .int()
    .nonnegative()
    .default(0)
    .describe('Where a long answer goes on: the nextOffset of its page before. Read one page at a time.'),
})

export type Page = z.output<typeof pageInput>

/** An answer as it is where it arrives whole, else a page of it as JSON. Pictures are no text. */
export function inPages(answer: unknown, offset: number): unknown {
  const isWhole = answer === undefined || bytesAsRead(answer) <= LONGEST_ANSWER
  return isWhole || hasBlocks(answer) ? answer : pageFrom(JSON.stringify(answer), offset)
}

const hasBlocks = (answer: unknown) =>
  typeof answer === 'object' && answer !== null && 'content' in answer && Array.isArray(answer.content)
