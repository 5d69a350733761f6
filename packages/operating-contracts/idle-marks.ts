// A telephone number copied from a contact brings marks that keep its digits from left to right, and some pages put such
// marks around every name. Nobody sees them, and mostly they change nothing.

const RIGHT_TO_LEFT =
  /[\u0590-\u08ff\u200f\u202b\u202e\u2067\ufb1d-\ufdff\ufe70-\ufefc\u{10800}-\u{10fff}\u{1e800}-\u{1efff}]/u
const FORCED = /\u202d([^\u202a-\u202e]*)\u202c/g

/** Reads the same. Between words from right to left, digits keep their order by a mark that can't turn any letter. */
export const withoutIdleMarks = (text: string): string =>
  RIGHT_TO_LEFT.test(text)
    ? text.replace(FORCED, (all, forced: string) =>
        RIGHT_TO_LEFT.test(forced) ? all : `\u202a${forced}\u202c`,
      )
    : text.replace(/[\u200e\u202a\u202c\u202d\u2066\u2068\u2069]/g, '')
