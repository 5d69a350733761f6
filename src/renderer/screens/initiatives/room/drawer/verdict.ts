import type { Verdict } from '@quorvane/api-server'
import { useRef, useState } from 'react'
import { ownDrafts, useOwnDraft } from '../../../../data/drafts/own-drafts.ts'
import type { useMissionActions } from '../../../../data/initiatives.data.ts'
import { failureMessage } from '../../../../lib/errors.ts'

const VERDICT_WORDS: Record<Verdict, string> = {
  met: 'met',
  not_met: 'not met',
  inconclusive: 'inconclusive',
}

const summaries = ownDrafts<string>('qv:verdict')
const choices = ownDrafts<Verdict>('qv:verdict-choice')

/** How the founder judges the initiative's outcome. What was written and chosen stays until it is recorded. */
export function useVerdict(missionId: string, { resolve, resolving }: ReturnType<typeof useMissionActions>) {
  const draft = useOwnDraft(summaries, missionId)
  const summary = draft.value ?? ''
  const choice = useOwnDraft(choices, missionId)
  const chosen = choice.value ?? 'inconclusive'
  const [open, setOpen] = useState(false)
  const [error, setError] = useState<string | null>(null)
  const [note, setNote] = useState<string | null>(null)
  const busy = useRef(false)

  async function record() {
    const words = summary.trim()
    if (!words || busy.current) return
    busy.current = true
    setError(null)
    const sent = draft.capture()
    try {
      const { verdict, overrode } = await resolve(missionId, chosen, words)
      setOpen(false)
      sent.clearIfUnchanged()
      choice.clear()
      setNote(
        overrode
          ? `Recorded ${VERDICT_WORDS[verdict]} from the readings, not ${VERDICT_WORDS[chosen]} as chosen.`
          : null,
      )
    } catch (cause) {
      setError(failureMessage(cause, 'The verdict was not recorded.'))
    } finally {
      busy.current = false
    }
  }

  return {
    open,
    chosen,
    choose: (verdict: Verdict) => choice.write(verdict),
    summary,
    setSummary: (words: string) => draft.write(words),
    error,
    note,
    recording: resolving,
    record,
    begin() {
      // A choice belongs to the words that were written for it.
      if (!summary.trim()) choice.clear()
      setError(null)
      setOpen(true)
    },
    close: () => setOpen(false),
  }
}
export type VerdictState = ReturnType<typeof useVerdict>
