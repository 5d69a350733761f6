import type { TurnTiming } from '@shared/studio/project.ts'

/** Where the time of an author run went; the turn adds the host's own. */
export type AuthorTiming = Omit<TurnTiming, 'hostMs'>

export type TimingEvent = { at: number } & (
  | { kind: 'assistant'; messageId: string | null }
  /** Named without the host tool server's prefix. */
  | { kind: 'tool'; name: string }
)

const WRITE_TOOLS = new Set(['Edit', 'Write', 'file_change', 'delete_workspace', 'copy_repository_asset'])

export function turnTiming(events: readonly TimingEvent[], start: number, finish: number): AuthorTiming {
  const messages = new Set<string | symbol>()
  const used = { renders: 0, boards: 0 }
  const writes: number[] = []
  for (const event of events)
    if (event.kind === 'assistant') messages.add(event.messageId ?? Symbol())
    else if (event.name === 'render_workspace') used.renders++
    else if (event.name === 'render_board') used.boards++
    else if (WRITE_TOOLS.has(event.name)) writes.push(event.at)
  const between = (from: number, to: number) => Math.max(0, to - from)
  const first = writes[0] ?? finish
  const last = writes.at(-1) ?? finish
  return {
    authorMs: between(start, finish),
    apiCalls: messages.size,
    ...used,
    headMs: between(start, first),
    midMs: between(first, last),
    tailMs: between(last, finish),
  }
}

export const addTurnTiming = (a: AuthorTiming, b: AuthorTiming): AuthorTiming => ({
  authorMs: a.authorMs + b.authorMs,
  apiCalls: a.apiCalls + b.apiCalls,
  renders: a.renders + b.renders,
  boards: a.boards + b.boards,
  headMs: a.headMs + b.headMs,
  midMs: a.midMs + b.midMs,
  tailMs: a.tailMs + b.tailMs,
})
