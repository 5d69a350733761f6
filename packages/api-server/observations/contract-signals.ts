// What an approved plan promises, and by what it counts as done: a measure may report on either.
import { contractOf, initiativeOf } from '../initiatives/own-record.ts'
import type { MissionRecord } from '../initiatives/records.ts'
import type { Store } from '../store/store.ts'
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

/** Whether the plan still makes a promise that was so worded when a measure was set for it. */
export function isPromised(store: Store, missionId: string, signal: string, words: string): boolean {
  const contract = contractOf(initiativeOf(store, missionId))
  const field = signal === 'target' ? 'target' : 'closeCondition'
  return contract?.[field] === words || !!contract?.formerly?.[field].includes(words)
}

/** By the id of the signal. */
export function promisesOf(store: Store, missionId: string | null): Record<string, string> {
  const signals = contractSignals(missionId ? contractOf(initiativeOf(store, missionId)) : null)
  return Object.fromEntries(signals.map(({ id, name }) => [id, name]))
}
