export interface DiffLine {
  type: 'same' | 'add' | 'del'
  text: string
}

export interface DiffHunk {
  /** Unchanged lines left out before it. */
  skipped: number
  lines: DiffLine[]
}

export interface DiffHunks {
  hunks: DiffHunk[]
  added: number
  removed: number
  /** Unchanged lines left out after the last hunk. */
  trailing: number
}

export interface DiffRow {
  left: DiffLine | null
  right: DiffLine | null
}

/** Above this the middle is shown as replaced whole, so that no pair of texts can stall the window. */
const MAX_DP_CELLS = 500_000

export function diffTokens(a: string[], b: string[]): DiffLine[] {
  const shorter = Math.min(a.length, b.length)
  let start = 0
  while (start < shorter && a[start] === b[start]) start++
  let end = 0
  while (end < shorter - start && a[a.length - 1 - end] === b[b.length - 1 - end]) end++
  const same = (text: string): DiffLine => ({ type: 'same', text })
  return [
    ...a.slice(0, start).map(same),
    ...diffMiddle(a.slice(start, a.length - end), b.slice(start, b.length - end)),
    ...a.slice(a.length - end).map(same),
  ]
}

function diffMiddle(a: string[], b: string[]): DiffLine[] {
  const result: DiffLine[] = []
  let i = 0
  let j = 0
  if (a.length * b.length <= MAX_DP_CELLS) {
    // The cell at i, j holds the length of the longest common subsequence from there on.
    const width = b.length + 1
    const common = new Uint16Array((a.length + 1) * width)
    const at = (row: number, column: number) => common[row * width + column]!
    for (let row = a.length - 1; row >= 0; row--)
      for (let column = b.length - 1; column >= 0; column--)
        common[row * width + column] =
          a[row] === b[column]
            ? at(row + 1, column + 1) + 1
            : Math.max(at(row + 1, column), at(row, column + 1))
    while (i < a.length && j < b.length) {
      if (a[i] === b[j]) {
        result.push({ type: 'same', text: a[i++]! })
        j++
      } else if (at(i + 1, j) >= at(i, j + 1)) result.push({ type: 'del', text: a[i++]! })
      else result.push({ type: 'add', text: b[j++]! })
    }
  }
  for (const text of a.slice(i)) result.push({ type: 'del', text })
  for (const text of b.slice(j)) result.push({ type: 'add', text })
  return result
}

export const diffLines = (before: string, after: string) => diffTokens(before.split('\n'), after.split('\n'))

const words = (text: string) => text.match(/^\s+|\S+\s*/g) ?? []

/** For prose: runs of words, so that one edited sentence doesn't mark its whole paragraph. */
export function diffWords(before: string, after: string): DiffLine[] {
  const runs: DiffLine[] = []
  for (const { type, text } of diffTokens(words(before), words(after))) {
    const run = runs.at(-1)
    if (run?.type === type) run.text += text
    else runs.push({ type, text })
  }
  return runs
}

const linesOf = (text: string | null | undefined) => (text ? text.split('\n') : [])

/** The changed lines with some unchanged ones around them. */
export function diffHunks(
  before: string | null | undefined,
  after: string | null | undefined,
  context = 3,
): DiffHunks {
  const lines = diffTokens(linesOf(before), linesOf(after))
  const kept = new Set<number>()
  lines.forEach((line, index) => {
    if (line.type === 'same') return
    for (let near = index - context; near <= index + context; near++) kept.add(near)
  })
  const hunks: DiffHunk[] = []
  let open: DiffHunk | null = null
  let skipped = 0
  lines.forEach((line, index) => {
    if (!kept.has(index)) {
      skipped++
      open = null
      return
    }
    if (!open) {
      open = { skipped, lines: [] }
      hunks.push(open)
      skipped = 0
    }
    open.lines.push(line)
  })
  const count = (type: DiffLine['type']) => lines.filter(line => line.type === type).length
  return { hunks, added: count('add'), removed: count('del'), trailing: skipped }
}

/** Pairs each stretch's deletions with its additions, row by row. */
export function sideBySideRows(lines: DiffLine[]): DiffRow[] {
  const rows: DiffRow[] = []
  let deleted: DiffLine[] = []
  let added: DiffLine[] = []
  const closeStretch = () => {
    for (let row = 0; row < Math.max(deleted.length, added.length); row++)
      rows.push({ left: deleted[row] ?? null, right: added[row] ?? null })
    deleted = []
    added = []
  }
  for (const line of lines) {
    if (line.type === 'del') deleted.push(line)
    else if (line.type === 'add') added.push(line)
    else {
      closeStretch()
      rows.push({ left: line, right: line })
    }
  }
  closeStretch()
  return rows
}
