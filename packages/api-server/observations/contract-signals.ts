// What an approved plan promises, and by what it counts as done: a measure may report on either.
import type { ObservationList } from './records.ts'

type Signal = ObservationList['initiatives'][number]['signals'][number]

/** `contract`: as the initiative's own record keeps it. */
export function contractSignals(contract: string | null): Signal[] {
  if (!contract) return []
  const { target, closeCondition } = JSON.parse(contract) as { target: string; closeCondition: string | null }
  return [
    { id: 'target', name: target },
    ...(closeCondition ? [{ id: 'close_condition', name: closeCondition }] : []),
  ]
}
