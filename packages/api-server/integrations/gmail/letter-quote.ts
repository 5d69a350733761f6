// Mail programs put the letter that is answered under the answer, after a line of their own. People lead to an error or
// a receipt that they paste in the same way, and those are their words: in doubt a quote stays.

/** A program's line says when, by which address, and that somebody wrote; few leave out more than one of them. */
const SIGNS = [
  /\d/,
  /@[^\s<>]+>/,
  /(?<!\p{L})((?<!\b(I|we) )wrote:\s*$|schrieb|skrev|skreiv|schreef|écrit|escribió|escreveu|scritto|kirjoitti|napisał|napsal|пишет|писал)/iu,
]
const DATE = /\b20\d\d\b|\d:\d\d/

/** Leaves out the letter that is quoted at the end; an answer may also stand between quoted lines. */
export function withoutQuote(text: string): string {
  const lines = text.replaceAll('\r', '').slice(0, 50_000).trim().split('\n')
  const last = lines.findLastIndex(line => line.trim() && !line.startsWith('>'))
  const hasQuote = last >= 0 && last < lines.length - 1
  if (!hasQuote || !lines[last]!.trimEnd().endsWith(':')) return lines.join('\n')
  // Some programs break their line in two after the date.
  const first =
    !DATE.test(lines[last]!) && DATE.test(lines[last - 1] ?? '') && !endsSentence(lines[last - 1]!)
      ? last - 1
      : last
  const lead = lines
    .slice(first, last + 1)
    .join(' ')
    .slice(-500)
  const isPrograms = SIGNS.filter(sign => sign.test(lead)).length >= 2
  return (isPrograms ? lines.slice(0, first) : lines).join('\n').trim()
}

const endsSentence = (line: string) => /[.!?]$/.test(line.trimEnd())
