// What a run has learnt from its tool's event stream so far.
import { PROTECTED_ROOTS } from '../../workspace/tree/snapshot.ts'
import type { CreatorEvent } from '../creator.ts'
import { pathInTree } from '../paths.ts'
import type { TimingEvent } from '../turn-timing.ts'
import type { SessionMemory } from './session.ts'
import type { Trace } from './trace.ts'

export interface NativeUsage {
  inputTokens: number
  outputTokens: number
  cachedTokens: number
  cacheCreationTokens: number
}

export interface Reading {
  sessionId?: string
  readonly models: Set<string>
  isCompleted: boolean
  /** The disk or the sandbox refused an edit of the design. */
  hasLostEdits: boolean
  /** Why the run fails whatever follows; the first reason stays. */
  fatal?: string
  usage: NativeUsage
  reply: string
  readonly timing: TimingEvent[]
}

export const newReading = (): Reading => ({
  models: new Set(),
  isCompleted: false,
  hasLostEdits: false,
  usage: { inputTokens: 0, outputTokens: 0, cachedTokens: 0, cacheCreationTokens: 0 },
  reply: '',
  timing: [],
})

export interface ReadingContext {
  reading: Reading
  root: string
  trace: Trace
  session: SessionMemory
  onEvent(event: CreatorEvent): void
}

export type AgentJson = Record<string, unknown>

export const textOf = (value: unknown): string | undefined => (typeof value === 'string' ? value : undefined)

/** The count under the first of the names that holds one. */
export const countOf = (usage: AgentJson, ...names: string[]): number => {
  const found = names.map(name => usage[name]).find(value => Number.isFinite(value)) as number | undefined
  return Math.max(0, found ?? 0)
}

export function noteModel({ reading }: ReadingContext, model: unknown): void {
  if (typeof model === 'string') reading.models.add(model)
}

export async function noteSession({ reading, session }: ReadingContext, id: unknown): Promise<void> {
  if (typeof id !== 'string' || !id) return
  reading.sessionId = id
  await session.save(id)
}

export function noteTool({ reading }: ReadingContext, name: string): void {
  reading.timing.push({ at: Date.now(), kind: 'tool', name })
}

const pathsInTree = ({ root }: ReadingContext, reported: readonly unknown[]) =>
  reported.map(path => pathInTree(root, path)).filter(path => path !== undefined)

export function noteChangedPaths(context: ReadingContext, reported: readonly unknown[]): void {
  const paths = pathsInTree(context, reported)
  if (paths.length) context.onEvent({ type: 'workspace_changed', paths })
}

export function noteLostPaths(context: ReadingContext, reported: readonly unknown[]): void {
  const isOfDesign = (path: string) => !PROTECTED_ROOTS.includes(path.split('/')[0]!)
  if (pathsInTree(context, reported).some(isOfDesign)) context.reading.hasLostEdits = true
}

/** Tools repeat themselves: the final result is often the last message again. */
export function appendText(all: string, next: unknown): string {
  if (typeof next !== 'string' || !next.trim() || all.endsWith(next)) return all
  return !all || next.startsWith(all) ? next : `${all}\n\n${next}`
}
