import { useMutation, useQuery, useQueryClient } from '@tanstack/react-query'
import { useTRPC } from '../lib/api.ts'
import { deviceZone } from '../lib/dates.ts'
import { loadState } from './load-state.ts'

/** Schedules, the brief's times and daily budgets are kept in this zone. */
export function useAccountTimezone() {
  const trpc = useTRPC()
  const queryClient = useQueryClient()
  const settings = useQuery(trpc.getAccountSettings.queryOptions())
  const save = useMutation(
    trpc.updateAccountTimezone.mutationOptions({
      onSuccess: () =>
        Promise.all([
          queryClient.invalidateQueries(trpc.getAccountSettings.pathFilter()),
          queryClient.invalidateQueries(trpc.listAutomations.pathFilter()),
        ]),
    }),
  )
  const { loading, error } = loadState(settings)
  return {
    timezone: settings.data?.timezone ?? null,
    loading,
    error,
    saving: save.isPending,
    async save(timezone: string) {
      await save.mutateAsync({ timezone })
    },
  }
}

/** The clock that schedules follow; this device's until the account's is known. */
export const useScheduleZone = () => useAccountTimezone().timezone ?? deviceZone()
