// What the sections of an observation's room share: the check on show, and one place for what fails.
import type { Measure, ObservationCheck, ObservationDetail } from '@quorvane/api-server'
import { useEffect, useState } from 'react'
import { useFailure } from '../../../data/drafts/late-failure.ts'
import type { useObservation } from '../../../data/observations.data.ts'
import { observationRunning } from '../../../data/observations.model.ts'
import { failureMessage } from '../../../lib/errors.ts'

type Reading = ReturnType<typeof useObservation>

/** `requested`: the run whose saved check the address names. */
export function useObservationRoom(read: Reading, record: ObservationDetail, requested: string | null) {
  const [failure, setFailure] = useFailure(`observation ${record.id}`)
  const [selected, setSelected] = useState<string[]>([])
  const { config, currentRun, latestCheck } = record
  const { runs } = read
  const historical = requested !== null
  const shown: ObservationCheck | null = historical
    ? (read.history.find(one => one.runId === requested) ?? null)
    : latestCheck
  const { status, measures } = config.observation
  const active = (id: string) => measures.some(one => one.id === id && one.status === 'active')

  /** Every action but a message: what went wrong stands above the room. */
  async function act(action: () => Promise<unknown>, fallback = 'This action could not be completed.') {
    setFailure(null)
    try {
      await action()
      return true
    } catch (cause) {
      setFailure(failureMessage(cause, fallback))
      return false
    }
  }

  return {
    ...read,
    record,
    historical,
    requested,
    shown,
    /** As it was at a past check, else as it is. */
    definition: (historical && shown?.definition) || config,
    ended: status === 'ended',
    canCheck: status === 'active' || status === 'paused',
    working: observationRunning(currentRun?.status),
    /** The run that a follow-up is about; none until the pages reach back to it. */
    talkedAbout:
      runs.find(run => run.id === requested) ?? (historical && read.hasMore ? null : runs.at(-1)) ?? null,
    selected: selected.filter(active),
    select: (id: string, on: boolean) =>
      setSelected(now => (on ? [...now, id] : now.filter(one => one !== id))),
    act,
    failure,
    setFailure,
  }
}
export type ObservationRoomState = ReturnType<typeof useObservationRoom>

/** Whoever asks for an old check need not turn the pages to it. */
export function useRequestedCheck({
  requested,
  shown,
  hasMore,
  loadingMore,
  loadMore,
  history,
  act,
}: ObservationRoomState) {
  const [asked, setAsked] = useState<string | null>(null)
  const page = `${requested} ${history.length}`
  // biome-ignore lint/correctness/useExhaustiveDependencies: each page is asked for once, also when that failed
  useEffect(() => {
    if (!requested || shown || !hasMore || loadingMore || asked === page) return
    setAsked(page)
    void act(loadMore, 'Older checks could not be loaded.')
  }, [requested, shown, hasMore, loadingMore, page])
}

export const windowLabel = ({ window }: Pick<Measure, 'window'>, days = 'completed days') =>
  window.kind === 'rolling' ? `${window.days} ${days}` : 'since start'
