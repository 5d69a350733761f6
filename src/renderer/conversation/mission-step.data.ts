import { useQuery } from '@tanstack/react-query'
import { loadState } from '../data/load-state.ts'
import { useTRPC } from '../lib/api.ts'

/** What a step was given and what it brought never changes once it is done. */
export function useMissionStep(stepId: string) {
  const step = useQuery(
    useTRPC().getMissionStep.queryOptions({ stepId }, { staleTime: Number.POSITIVE_INFINITY }),
  )
  return { step: step.data ?? null, ...loadState(step) }
}
