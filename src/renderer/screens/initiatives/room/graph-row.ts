import type { GraphEvent } from '../../../data/graph-event.ts'
import { counted } from '../../../lib/counted.ts'
import { displayCase } from '../../../lib/display-case.ts'

const EVENT_TONES = new Map<GraphEvent['kind'], 'accent' | 'critical'>([
  ['DECISION', 'accent'],
  ['APPROVAL', 'accent'],
  ['WARN', 'critical'],
])

export const toneOf = ({ kind }: GraphEvent) => EVENT_TONES.get(kind)

export const labelOf = ({ kind, label }: GraphEvent) => displayCase(label ?? kind)

/** The first line; host notes wear brackets there. */
export function headline(title: string): string {
  const first = title.trim().split('\n', 1)[0]!
  return first.startsWith('[') && first.endsWith(']') ? first.slice(1, -1) : first
}

/** What follows the first line. */
export const bodyOf = (title: string) => title.trim().split('\n').slice(1).join('\n').trim()

/** What a fold of working rows says while it is closed. */
export function foldLine(rows: readonly GraphEvent[]): { count: string; summary: string } {
  const calls = rows.filter(row => row.kind === 'EVIDENCE')
  const notes = rows.filter(row => row.kind !== 'EVIDENCE')
  return {
    count: [
      ...(notes.length > 0 ? [counted(notes.length, 'update')] : []),
      ...(calls.length > 0 ? [counted(calls.length, 'tool call')] : []),
    ].join(', '),
    summary: notes.length > 0 ? headline(notes.at(-1)!.title) : namedCalls(calls),
  }
}

const NAMES_SHOWN = 3

function namedCalls(calls: readonly GraphEvent[]): string {
  const times = new Map<string, number>()
  for (const { title } of calls) {
    const name = title.includes(': ') ? title.slice(title.indexOf(': ') + 2) : title
    times.set(name, (times.get(name) ?? 0) + 1)
  }
  const names = [...times].map(([name, count]) => (count > 1 ? `${name} ×${count}` : name))
  const more = names.length - NAMES_SHOWN
  return [...names.slice(0, NAMES_SHOWN), ...(more > 0 ? [`+${more} more`] : [])].join(' · ')
}
