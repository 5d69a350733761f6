// Once a day the server brings the recorded measurements up to date: the first view that is opened asks for it, and
// all views show how it went.
import type { InsightsState } from '@quorvane/api-server'
import { useEffect } from 'react'
import { useTRPC, useTRPCClient } from '../lib/api.ts'
import { apiErrorMessage } from '../lib/errors.ts'
import { sharedState } from '../lib/shared-state.ts'
import { useRefresh } from './refresh.ts'

interface CatchUp {
  pending: boolean
  error: string | null
}

const catchUps = sharedState<ReadonlyMap<string, CatchUp>>(new Map())
const setCatchUp = (key: string, state: CatchUp) => catchUps.set(new Map(catchUps.get()).set(key, state))

/** One for each latest measurement and day of this device. */
function catchUpKey(snapshotId: string): string {
  const today = new Date()
  const day = [today.getFullYear(), today.getMonth() + 1, today.getDate()]
  return `${snapshotId}:${day.map(part => String(part).padStart(2, '0')).join('-')}`
}

export function useCatchUp(workspaceSlug: string, insights: InsightsState | undefined): CatchUp | undefined {
  const trpc = useTRPC()
  const client = useTRPCClient()
  const refresh = useRefresh()
  const snapshotId = insights?.snapshot?.id
  const isActive = insights?.connection?.status === 'Active'
  const key = snapshotId && catchUpKey(snapshotId)
  useEffect(() => {
    if (!key || !isActive || catchUps.get().has(key)) return
    setCatchUp(key, { pending: true, error: null })
    client.catchUpInsights.mutate({ workspaceSlug }).then(
      () => {
        setCatchUp(key, { pending: false, error: null })
        refresh(trpc.getInsights.queryFilter({ workspaceSlug }))
      },
      cause =>
        setCatchUp(key, {
          pending: false,
          error: apiErrorMessage(cause) || 'Measurements could not be caught up.',
        }),
    )
  }, [key, isActive, workspaceSlug, client, refresh, trpc])
  const all = catchUps.useValue()
  return key ? all.get(key) : undefined
}
