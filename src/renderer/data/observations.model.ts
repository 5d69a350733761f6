// The words and colours in which observations speak.
import type {
  CriterionStatus,
  Measure,
  MetricDefinition,
  ObservationCheck,
  ObservationRecord,
  ObservationRun,
} from '@quorvane/api-server'
import { writeMoney } from '@quorvane/operating-contracts'
import { grouped } from '../lib/counted.ts'
import { formatDateTime, formatPlanned, type Instant } from '../lib/dates.ts'
import type { Tone } from '../lib/tone.ts'

/** By the observation's own clock. */
export const nextCheckTime = (value: Instant | null, { timezone }: { timezone: string }) =>
  value ? formatPlanned(value, timezone) : 'Not scheduled'

export const observationTime = (value?: Instant | null) => (value ? formatDateTime(value) : 'Not scheduled')

const spoken = (state: string) => state.replaceAll('_', ' ')

/** The finding as a word. */
export const findingLabel = (state?: string | null) => (state ? spoken(state) : 'No finding yet')

/** The same where it heads a measure. */
export function findingWord(state?: string | null): string {
  switch (state) {
    case undefined:
    case null:
    case '':
      return 'Not read yet'
    case 'measurement_failed':
      return 'Measurement failed'
    case 'insufficient_evidence':
      return 'Too early to read'
    default:
      return spoken(state)
  }
}

const FINDING_TONES = new Map<string, Tone>([
  ['on_track', 'ok'],
  ['improving', 'ok'],
  ['needs_attention', 'crit'],
  ['worsening', 'crit'],
  ['measurement_failed', 'crit'],
  ['mixed', 'amb'],
  ['too_early', 'amb'],
  ['insufficient_evidence', 'amb'],
])
export const findingTone = (state?: string | null): Tone => FINDING_TONES.get(state ?? '') ?? 'mut'

interface Verdict {
  word: string
  tone: Tone
}

function criterionVerdict(status: CriterionStatus | undefined, role: Measure['role']): Verdict {
  if (status === 'met') return { word: 'Target met', tone: 'ok' }
  if (status !== 'not_met') return { word: 'Target unresolved', tone: 'mut' }
  return role === 'guardrail'
    ? { word: 'Guardrail breached', tone: 'crit' }
    : { word: 'Below target', tone: 'amb' }
}
export const criterionWord = (...of: Parameters<typeof criterionVerdict>) => criterionVerdict(...of).word
export const criterionTone = (...of: Parameters<typeof criterionVerdict>) => criterionVerdict(...of).tone

/** The target in one line. */
export function criterionText(
  { criterion }: Pick<Measure, 'criterion'>,
  definition?: MetricDefinition,
): string {
  if (criterion.kind === 'none') return 'No target'
  const words = criterion.comparator === 'at_least' ? 'At least' : 'At most'
  if (criterion.of === 'denominator') return `${words} ${grouped(criterion.value)} answers`
  return `${words} ${targetValue(criterion.value, definition)}`
}

/** Targets are in whole units, unlike readings. */
function targetValue(value: number, definition?: MetricDefinition): string {
  switch (definition?.format) {
    case 'percentage':
      return `${value}%`
    case 'currency':
      return writeMoney(value, definition.currency ?? 'USD')
    case 'duration':
      return `${grouped(value)} ${definition.unit ?? ''}`.trim()
    default:
      return grouped(value)
  }
}

export const observationRunning = (status?: string | null) =>
  status === 'Running' || status === 'Queued' || status === 'Waiting'

/** The latest run when it failed after the latest finding, which then no longer tells how things stand. */
export function observationFailure({
  latestRun,
  latestCheck,
}: Pick<ObservationRecord, 'latestRun' | 'latestCheck'>): ObservationRun | null {
  if (latestRun?.status !== 'Failed') return null
  const isNewer = !latestCheck || Date.parse(latestRun.createdAt) > Date.parse(latestCheck.checkedAt)
  return isNewer ? latestRun : null
}

/** Each check once: at its first place, as it was last read. */
export function checkHistory(first: ObservationCheck[], older: ObservationCheck[]): ObservationCheck[] {
  const byRun = new Map<string, ObservationCheck>()
  for (const check of [...first, ...older]) byRun.set(check.runId, check)
  return [...byRun.values()]
}

/** Each run once, as the last part has it; oldest first. */
export function everyRun(...parts: (readonly ObservationRun[] | undefined)[]): ObservationRun[] {
  const byId = new Map(parts.flatMap(part => part ?? []).map(run => [run.id, run]))
  return [...byId.values()].sort((one, other) => one.createdAt.localeCompare(other.createdAt))
}
