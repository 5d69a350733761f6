// Long answers of reading tools go out in pages that arrive whole.
import { ANSWER_PAGE, bytesAsRead, LONGEST_ANSWER } from '@quorvane/operating-contracts'
import { z } from 'zod'

/** Of a text, the quotation marks around it count once and not for each character. */
const QUOTES = bytesAsRead('')

/** A part of a text that may be too long to read at once, and where the next one begins; none after the last. */
export function pageFrom(text: string, offset: number): { content: string; nextOffset?: number } {
  let end = offset
  let bytes = 0
  // By whole characters: makers of agents refuse a text with half an emoji.
  for (const character of text.slice(offset, offset + ANSWER_PAGE)) {
    bytes += bytesAsRead(character) - QUOTES
    if (bytes > ANSWER_PAGE) break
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
