// The parser takes time by the square of the marks in one paragraph, and by more the deeper a line begins. Data that was
// pasted between words, such as a log or a long list of numbers in brackets, would hold the window up for minutes.
const MARKS = /[[\]*_~`]|<[!?]/g
const MOST_MARKS = 2000
const NESTED = /^(?:[ \t]*(?:>|[-*+][ \t]|\d{1,9}[.)][ \t])){50}/m

const CODE = /^[ \t]*(```|~~~)[\s\S]*?^[ \t]*\1/gm
/** An empty line ends one, and an item begins another. */
const BETWEEN_PARAGRAPHS = /\n(?=[ \t]*(?:\n|[-*+][ \t]))/
/** Its second line. Each cell is a text of its own. */
const TABLE = /^(?=.*?\|)[ \t|:-]+$/m

/** No page can be made of it in good time. */
export const isTangled = (md: string) =>
  NESTED.test(md) ||
  md
    .replace(CODE, '')
    .split(BETWEEN_PARAGRAPHS)
    .flatMap(part => (TABLE.test(part) ? part.split('\n') : [part]))
    .some(part => (part.match(MARKS)?.length ?? 0) > MOST_MARKS)
