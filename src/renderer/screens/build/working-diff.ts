// Git's own words on what changed, cut into the files that a founder looks through.
export type DiffLook = 'added' | 'removed' | 'place' | 'file' | 'plain'

export interface DiffPart {
  /** A file, or the new files that are only named; what is said of the whole diff has no name. */
  name: string | null
  lines: { text: string; look: DiffLook }[]
  files: number
  added: number
  removed: number
  /** There was no room for the rest, which isn't counted. */
  isCut: boolean
}

/** A line that was added may itself begin with "++": only the head of a file has names there. */
export function diffLooks(lines: readonly string[]): DiffLook[] {
  let inHead = false
  return lines.map(line => {
    if (line.startsWith('diff ')) inHead = true
    if (line.startsWith('@@') || line.startsWith('?? ')) inHead = false
    if (inHead) return line.startsWith('diff ') ? 'file' : 'plain'
    if (line.startsWith('+')) return 'added'
    if (line.startsWith('-')) return 'removed'
    // Git only names some new files, with "??".
    return line.startsWith('@@') || line.startsWith('??') ? 'place' : 'plain'
  })
}

/** `diff --git a/x b/x`, whose two names differ only where a file has moved. */
const nameOf = (head: string) =>
  /^diff --git a\/(.+) b\/\1$/.exec(head)?.[1] ?? head.replace(/^diff --git /, '')

export function diffParts(diff: string): DiffPart[] {
  const texts = diff.trimEnd().split('\n')
  const looks = diffLooks(texts)
  const parts = new Map<string | null, DiffPart>()
  /** Git tells of a file that became a link twice, and of new files in each repository of the folder. */
  const partOf = (name: string | null) => {
    const part = parts.get(name) ?? { name, lines: [], files: 0, added: 0, removed: 0, isCut: false }
    parts.set(name, part)
    return part
  }
  let part: DiffPart | undefined
  texts.forEach((text, index) => {
    const look = looks[index]!
    const isNamed = text.startsWith('?? ')
    if (look === 'file') part = partOf(nameOf(text))
    else if (isNamed) part = partOf(NAMED)
    // No line of git's begins like this.
    else if (!part || text.startsWith('… ')) part = partOf(null)
    part.lines.push({ text, look })
    if (isNamed) part.files++
    else if (look === 'file') part.files = 1
    if (look === 'added') part.added++
    if (look === 'removed') part.removed++
    if (text.startsWith('\\ The rest')) part.isCut = true
  })
  return [...parts.values()]
}

const NAMED = 'More new files'
