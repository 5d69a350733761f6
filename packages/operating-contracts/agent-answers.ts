// Agent tools hand their model only so much of an answer and cut the middle out of the rest: whoever then mends a
// document deletes what it never saw. Codex's models mostly read by scripts, which print an answer as JSON within JSON
// and are cut first, at 40,000 bytes; so that is what counts.

/** The longest answer that arrives whole, with what the tools write around it. */
export const LONGEST_ANSWER = 38_000
/** Leaves room for what is said beside it, such as a title. */
export const ANSWER_PAGE = 30_000

const utf8 = new TextEncoder()
export const bytesAsRead = (answer: unknown) => utf8.encode(JSON.stringify(JSON.stringify(answer))).length

/** As many from the first on as arrive together; always one. */
export function fittingAnswer<Part>(parts: readonly Part[]): Part[] {
  let bytes = 0
  const end = parts.findIndex((part, at) => {
    bytes += bytesAsRead(part)
    return at > 0 && bytes > ANSWER_PAGE
  })
  return end < 0 ? [...parts] : parts.slice(0, end)
}
