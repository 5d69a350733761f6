// What an approved plan promises, and by what it counts as done: a measure may report on either.
import type { MissionRecord } from '../initiatives/records.ts'
import type { ObservationList } from './records.ts'

type Signal = ObservationList['initiatives'][number]['signals'][number]

export function contractSignals(contract: MissionRecord['contract']): Signal[] {
  if (!contract) return []
  const { target, closeCondition } = contract
  return [
    { id: 'target', name: target },
    ...(closeCondition ? [{ id: 'close_condition', name: closeCondition }] : []),
  ]
}
