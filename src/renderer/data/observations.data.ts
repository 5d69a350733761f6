import type {
  InsightPeriod,
  ObservationCheck,
  ObservationConfig,
  ObservationDetail,
  ObservationRun,
} from '@quorvane/api-server'
import { skipToken, useMutation, useQuery } from '@tanstack/react-query'
import { useRef, useState } from 'react'
import { type ApiInputs, useTRPC, useTRPCClient } from '../lib/api.ts'
import { useWorkspace } from '../lib/workspace.tsx'
import { askAgain } from './ask-again.ts'
import { loadState } from './load-state.ts'
import { checkHistory, everyRun } from './observations.model.ts'
import { useRefresh } from './refresh.ts'
import { useRequest } from './request.ts'

type Filters = Omit<ApiInputs['listObservations'], 'workspaceSlug'>

/** After any change, every list and room of observations is read again. */
function useReadAgain() {
  const trpc = useTRPC()
  const refresh = useRefresh()
  return () => refresh(trpc.listObservations.pathFilter(), trpc.getObservation.pathFilter())
}

export function useObservations(filters: Filters = {}) {
  const trpc = useTRPC()
  const onSuccess = useReadAgain()
  const workspaceSlug = useWorkspace()?.workspaceSlug ?? ''
  const list = useQuery(
    trpc.listObservations.queryOptions(workspaceSlug ? { workspaceSlug, ...filters } : skipToken, {
      retry: false,
    }),
  )
  const save = useMutation(trpc.saveObservation.mutationOptions({ onSuccess }))
  return {
    workspaceSlug,
    data: list.data,
    ...loadState(list),
    saving: save.isPending,
    save: (input: Omit<ApiInputs['saveObservation'], 'workspaceSlug'>) =>
      save.mutateAsync({ ...input, workspaceSlug }),
  }
}

export function useObservation(id: string | undefined) {
  const trpc = useTRPC()
  const onSuccess = useReadAgain()
  const workspaceSlug = useWorkspace()?.workspaceSlug ?? ''
  const read = useQuery(
    trpc.getObservation.queryOptions(workspaceSlug && id ? { workspaceSlug, id } : skipToken, {
      retry: false,
    }),
  )
  const older = useOlderChecks(workspaceSlug, id ?? '', read.data)
  const save = useMutation(trpc.saveObservation.mutationOptions({ onSuccess }))
  const change = useMutation(trpc.setObservationStatus.mutationOptions({ ...askAgain, onSuccess }))
  const check = useMutation(trpc.checkObservation.mutationOptions({ onSuccess }))
  const send = useMutation(trpc.sendObservationMessage.mutationOptions({ onSuccess }))
  const checkOnce = useRequest(check.mutateAsync)
  const sendOnce = useRequest(send.mutateAsync)
  const stop = useMutation(trpc.stopObservationCheck.mutationOptions({ onSuccess }))
  const own = { workspaceSlug, id: id ?? '' }
  const expectedRevision = read.data?.config.observation.revision ?? 0
  return {
    workspaceSlug,
    data: read.data,
    ...loadState(read),
    history: checkHistory(read.data?.checks.items ?? [], older.checks),
    runs: everyRun(older.runs, read.data?.runs),
    hasMore: older.hasMore,
    loadingMore: older.loading,
    loadMore: older.load,
    save: (config: ObservationConfig) => save.mutateAsync({ ...own, expectedRevision, config }),
    setStatus: (
      status: ApiInputs['setObservationStatus']['status'],
      closingNote?: string,
      stopAutomationIds: string[] = [],
    ) => change.mutateAsync({ ...own, expectedRevision, status, closingNote, stopAutomationIds }),
    check: (options: { measureIds?: string[]; period?: InsightPeriod } = {}) =>
      checkOnce({ ...own, ...options }),
    send: (runId: string, message: string) => sendOnce({ ...own, runId, message }),
    stop: () => stop.mutateAsync(own),
    saving: save.isPending,
    changing: change.isPending,
    checking: check.isPending,
    sending: send.isPending,
    stopping: stop.isPending,
  }
}

interface OlderChecks {
  /** Whose they are; another observation begins anew. */
  of: string
  /** With those of the first page at that time: new checks push some of them off it. */
  checks: ObservationCheck[]
  runs: ObservationRun[]
  /** Undefined until a page was read. */
  next?: { cursor: string | undefined }
}

/** Pages after the first are read once: saved checks never change. */
function useOlderChecks(workspaceSlug: string, id: string, record: ObservationDetail | undefined) {
  const client = useTRPCClient()
  const of = `${workspaceSlug}/${id}`
  const [known, setKnown] = useState<OlderChecks>({ of, checks: [], runs: [] })
  const [loadingOf, setLoadingOf] = useState<string | null>(null)
  const underWay = useRef<string | null>(null)
  const first = record?.checks
  const onFirst = first?.items ?? []
  // After a long absence the first page may no longer reach what was read before; then the pages begin anew.
  const isJoined =
    known.of === of && known.checks.some(one => onFirst.some(check => check.runId === one.runId))
  const pages: OlderChecks = isJoined ? known : { of, checks: [], runs: [] }
  const cursor = pages.next ? pages.next.cursor : first?.nextCursor
  return {
    checks: pages.checks,
    runs: pages.runs,
    hasMore: cursor !== undefined,
    loading: loadingOf === of,
    async load() {
      if (cursor === undefined || underWay.current === of) return
      underWay.current = of
      setLoadingOf(of)
      try {
        const { checks, runs } = await client.getObservation.query({ workspaceSlug, id, cursor })
        // A page that comes after the room has turned to another observation belongs nowhere.
        if (underWay.current === of)
          setKnown({
            of,
            checks: checkHistory(onFirst, [...pages.checks, ...checks.items]),
            runs: everyRun(runs, pages.runs, record?.runs),
            next: { cursor: checks.nextCursor },
          })
      } finally {
        if (underWay.current === of) underWay.current = null
        setLoadingOf(loading => (loading === of ? null : loading))
      }
    },
  }
}
