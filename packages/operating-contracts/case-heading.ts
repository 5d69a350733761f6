// What a customer's case is called, on its own screen and wherever else it is named.

export const UNTITLED_CASE = 'Untitled case'

export const oneLine = (text: string | null | undefined) => (text ?? '').replace(/\s+/g, ' ').trim()

/** Its beginning, up to a whole word. */
export const excerpt = (text: string, longest: number) =>
  text.length > longest ? `${text.slice(0, longest - 3).replace(/\s+\S*$/, '')}…` : text

/** Stands beneath the words of a letter, and is none of its writer's. */
export const CAME_WITH_FILE = '(A photo or file came with this letter. See it in Gmail.)'

/** The founder's label in Gmail for letters that become no cases. */
export const NO_CASE = 'No case'

const GREETING =
  /^(?:(?:hi|hello|hey)(?:\s+(?:there|team|support))?|good (?:morning|afternoon|evening))[,!\s—–-]+/i

/** The source's own subject; where it says nothing, the customer's first sentence. Never an invented summary. */
export function caseHeading(title: string, preview?: string | null, topic?: string | null): string {
  const subject = oneLine(title)
  const lower = subject.toLowerCase()
  const isGeneric =
    !subject ||
    lower === 'support report' ||
    (lower.startsWith((topic ?? '').toLowerCase()) && lower.endsWith(' support report'))
  const message = oneLine(preview?.replace(CAME_WITH_FILE, '')).replace(GREETING, '')
  if (!isGeneric || !message) return subject || UNTITLED_CASE
  const sentence = /^.*?[.!?](?=\s|$)/.exec(message)?.[0] ?? message
  const heading = excerpt(sentence, 110)
  return heading.charAt(0).toUpperCase() + heading.slice(1)
}
