// Agents run lists together on one line, hang bullets unindented under a numbered item, and end a list or a
// table without a blank line. Markdown would misread all three; this rewrites the text before it is parsed.

const FENCE = /^\s*(```|~~~)/
const HEADING = /^\s*#{1,6}\s/
const NUMBERED = /^(\s*)([0-9]+)[.)]\s+(.*)$/s
const BULLET = /^(\s*)[-*]\s+(.*)$/s
const CONTINUATION = /^\s{2,}\S/
/** Of a trimmed line. */
const TABLE_DELIMITER = /^\|?\s*:?-+:?\s*(\|\s*:?-+:?\s*)*\|?$/
const RUN_ON_NUMBER = /(?<=[.!?:;"”’')*_])\s+(?=[0-9]+[.)]\s)/
const RUN_ON_BULLET = /(?<=[.!?:;"”’')*_])\s+-\s+(?=\S)/

interface RunOn {
  head: string
  items: string[]
}

/** "Steps: 1. Open. 2. Save." holds items only when their numbers follow on from `next`. */
function splitRunOnItems(text: string, next: number): RunOn | null {
  const [head = '', ...items] = text.split(RUN_ON_NUMBER)
  const inOrder = items.every((item, index) => Number(NUMBERED.exec(item)?.[2]) === next + index)
  return items.length > 0 && inOrder ? { head, items } : null
}

/** One hyphen may be a dash in prose; two make a list. */
function splitRunOnBullets(text: string): RunOn | null {
  const [head = '', ...items] = text.split(RUN_ON_BULLET)
  return items.length >= 2 ? { head, items } : null
}

type OpenBlock =
  { kind: 'table' } | { kind: 'numbered'; indent: number; column: number } | { kind: 'bullets' } | null

export function repairAgentMarkdown(md: string): string {
  // Lines still to be read, the next one last; what a line is split into is read in turn.
  const unread = md.split('\n').reverse()
  const out: string[] = []
  let fenced = false
  let open: OpenBlock = null
  /** How far the bullets of the open list stand in. */
  const bulletsAt = new Set<number>()

  while (unread.length > 0) {
    const line = unread.pop()!
    if (FENCE.test(line)) {
      fenced = !fenced
      open = null
      out.push(line)
      continue
    }
    if (fenced) {
      out.push(line)
      continue
    }
    if (line.trim() === '' || HEADING.test(line)) {
      open = null
      out.push(line)
      continue
    }
    if (open?.kind === 'table') {
      if (line.includes('|')) {
        out.push(line)
        continue
      }
      out.push('')
      open = null
    }
    if (line.includes('|') && TABLE_DELIMITER.test((unread.at(-1) ?? '').trim())) {
      if (open) out.push('')
      open = { kind: 'table' }
      out.push(line)
      continue
    }

    if (!open) bulletsAt.clear()
    const numbered = NUMBERED.exec(line)
    if (numbered) {
      const [, indent = '', number = '', text = ''] = numbered
      const run = splitRunOnItems(text, Number(number) + 1)
      if (run) unread.push(...run.items.map(item => indent + item).reverse())
      const column = indent.length + number.length + 2
      const bullets = splitRunOnBullets(run?.head ?? text)
      if (run || bullets) {
        out.push(`${indent}${number}. ${bullets?.head ?? run?.head}`)
        for (const item of bullets?.items ?? []) out.push(`${' '.repeat(column)}- ${item}`)
      } else out.push(line)
      open = { kind: 'numbered', indent: indent.length, column }
      continue
    }

    const bullet = BULLET.exec(line)
    if (bullet) {
      const [, indent = '', text = ''] = bullet
      // Steps within a list end where that list goes on.
      if (open?.kind === 'numbered' && indent.length < open.indent && bulletsAt.has(indent.length))
        open = { kind: 'bullets' }
      // Under any other numbered item it hangs, however little the agent indented it.
      const lead = open?.kind === 'numbered' && indent.length < open.column ? ' '.repeat(open.column) : indent
      if (lead === indent) bulletsAt.add(indent.length)
      const bullets = splitRunOnBullets(text)
      if (lead === indent && !bullets) out.push(line)
      else {
        out.push(`${lead}- ${bullets?.head ?? text}`)
        for (const item of bullets?.items ?? []) out.push(`${lead}  - ${item}`)
      }
      if (open?.kind !== 'numbered') open = { kind: 'bullets' }
      continue
    }

    if (open) {
      if (CONTINUATION.test(line)) {
        out.push(line)
        continue
      }
      out.push('')
      open = null
    }
    const run = splitRunOnItems(line, 1)
    const bullets = run ? null : splitRunOnBullets(line)
    if (run) unread.push(...run.items.toReversed())
    if (bullets) unread.push(...bullets.items.map(item => `- ${item}`).reverse())
    const head = run?.head ?? bullets?.head
    if (head === undefined) out.push(line)
    else if (head.trim() !== '') out.push(head)
  }
  return out.join('\n')
}

/** Lines that are nothing but an HTML comment are marks between machines, not prose. */
export const stripCommentLines = (md: string) =>
  md
    .split('\n')
    .filter(line => !(line.trim().startsWith('<!--') && line.trim().endsWith('-->')))
    .join('\n')
