import type { QueueRow } from '@quorvane/api-server'
import { skipToken, useMutation, useQuery } from '@tanstack/react-query'
import { useEffect, useMemo, useState } from 'react'
import { type ApiInputs, useTRPC } from '../lib/api.ts'
import { apiErrorMessage, isUnanswered, placeToSettle } from '../lib/errors.ts'
import { useWorkspace } from '../lib/workspace.tsx'
import {
  mapQueueDesign,
  mapQueueItem,
  type QueueDesign,
  type QueueItem,
  UNIDENTIFIED,
} from './decision-queue.model.ts'
import { useForgetDecisionWords, useWordsGoOn } from './drafts/decision-words.ts'
import { useFailure } from './drafts/late-failure.ts'
import { loadState } from './load-state.ts'
import { readPutOff, writePutOff } from './put-off.ts'
import { useRefresh } from './refresh.ts'
import { mapRunPrompt, type RunPrompt } from './run-prompt.model.ts'

export type DecisionMark = 'APPROVE' | 'REVISE' | 'REJECT'

interface Decided {
  mark: DecisionMark
  /** When the server had accepted the decision. */
  acceptedAt?: number
}

/** The decision that the server didn't take, until the next one is made. */
export interface Refused {
  actionId: string
  decision: ApiInputs['decideAction']['decision']
  message: string
  /** Where something must be settled first. */
  place: string | null
  /** Nobody said no: the decision may have been taken. */
  unanswered?: boolean
}

interface Queue {
  all: QueueItem[]
  prompts: RunPrompt[]
  designs: QueueDesign[]
}

const EMPTY: Queue = { all: [], prompts: [], designs: [] }

const sorted = (rows: QueueRow[]): Queue => ({
  all: rows.flatMap(row => (row.kind === 'action' ? mapQueueItem(row) : [])),
  prompts: rows.flatMap(row => (row.kind === 'prompt' ? mapRunPrompt(row.prompt) : [])),
  designs: rows.flatMap(row => (row.kind === 'design' ? mapQueueDesign(row) : [])),
})

/** `place`: where its decisions are made, and where a late refusal is found again. */
export function useDecisionQueue(place = 'queue') {
  const trpc = useTRPC()
  const refresh = useRefresh()
  const workspace = useWorkspace()
  const queue = useQuery(
    trpc.listDecisionQueue.queryOptions(workspace ? { workspaceSlug: workspace.workspaceSlug } : skipToken, {
      select: sorted,
    }),
  )
  const [marks, setMarks] = useState<ReadonlyMap<string, Decided>>(new Map())
  const [putOff, setPutOff] = useState(readPutOff)
  const [failed, setRefused] = useFailure<Refused>(`decisions ${workspace?.workspaceSlug} ${place}`)

  const forgetWords = useForgetDecisionWords()
  const decision = useMutation(
    trpc.decideAction.mutationOptions({
      onError(cause, { actionId, decision }) {
        setMarks(now => new Map([...now].filter(([id]) => id !== actionId)))
        const message = cause.message ? apiErrorMessage(cause) : 'The decision was refused'
        setRefused({
          actionId,
          decision,
          message,
          place: placeToSettle(cause),
          unanswered: isUnanswered(cause),
        })
      },
      onSuccess(_, { actionId }) {
        forgetWords(actionId)
        const acceptedAt = Date.now()
        setMarks(
          now =>
            new Map([...now].map(([id, known]) => [id, id === actionId ? { ...known, acceptedAt } : known])),
        )
      },
      onSettled: () =>
        refresh(
          trpc.listDecisionQueue.pathFilter(),
          trpc.listMissionBoard.pathFilter(),
          // An approved rule change gives one of them its new text.
          trpc.listOperatingDocuments.pathFilter(),
          trpc.getOperatingDocument.pathFilter(),
        ),
    }),
  )

  function decide(mark: DecisionMark, input: ApiInputs['decideAction']) {
    setRefused(null)
    setMarks(now => new Map(now).set(input.actionId, { mark }))
    decision.mutate(input)
  }

  const { all, prompts, designs } = queue.data ?? EMPTY
  useWordsGoOn(all)
  const { dataUpdatedAt } = queue
  const isTaken = failed?.unanswered && queue.data && !all.some(({ id }) => id === failed.actionId)
  // What was wrong with a proposal isn't true of the one that was asked for in its place.
  const isReplaced = failed && all.some(({ replaces }) => replaces.includes(failed.actionId))
  useEffect(() => {
    if (isReplaced) setRefused(null)
  }, [isReplaced, setRefused])
  const refused = isTaken ? null : failed

  const decided = useMemo(() => {
    // Listed again with a failure, an approved action waits anew.
    const waitsAnew = ([id, { acceptedAt }]: [string, Decided]) =>
      acceptedAt !== undefined &&
      acceptedAt <= dataUpdatedAt &&
      all.some(item => item.id === id && item.failure)
    return new Map(
      [...marks].flatMap(entry => (waitsAnew(entry) ? [] : [[entry[0], entry[1].mark] as const])),
    )
  }, [marks, all, dataUpdatedAt])

  /** Approves exactly the payload that the founder was shown. */
  function approve(actionId: string, expectedHash?: string) {
    const expectedActionHash = expectedHash || all.find(item => item.id === actionId)?.actionHash
    if (expectedActionHash) decide('APPROVE', { actionId, decision: 'approve', expectedActionHash })
    else setRefused({ actionId, decision: 'approve', message: UNIDENTIFIED, place: null })
  }

  const { error: loadError, ...state } = loadState(queue)
  return {
    all,
    prompts,
    designs,
    pending: all.filter(({ id }) => !decided.has(id) && !putOff.includes(id)),
    decided,
    approve,
    revise: (actionId: string, reason: string) => decide('REVISE', { actionId, decision: 'revise', reason }),
    reject: (actionId: string, reason?: string) =>
      decide('REJECT', { actionId, decision: 'reject', ...(reason && { reason }) }),
    later(id: string) {
      if (putOff.includes(id)) return
      setPutOff([...putOff, id])
      writePutOff([...putOff, id])
    },
    deciding: decision.isPending,
    refused,
    error: refused?.message ?? null,
    loadError,
    ...state,
  }
}

export function useRunPromptActions() {
  const trpc = useTRPC()
  const refresh = useRefresh()
  const answer = useMutation(
    trpc.answerRunPrompt.mutationOptions({
      onSettled: () =>
        refresh(
          trpc.getMission.pathFilter(),
          trpc.getBuildSession.pathFilter(),
          trpc.listBuildSessions.pathFilter(),
        ),
    }),
  )
  return {
    async answer(id: string, input: Omit<ApiInputs['answerRunPrompt'], 'id'>) {
      await answer.mutateAsync({ ...input, id })
    },
    deciding: answer.isPending,
  }
}
