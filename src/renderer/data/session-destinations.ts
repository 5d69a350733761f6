import { useMemo } from 'react'
import { useBuildSessions } from './builds.data.ts'
import { useMissions } from './mission-board.data.ts'
import type { SessionDestinations } from './work-items.model.ts'

/** The conversations that evidence may lead to; a work item also names the discussion that it came from. */
export function useSessionDestinations(sourceDiscussionId?: string | null): SessionDestinations {
  const active = useBuildSessions()
  const completed = useBuildSessions(true)
  const missions = useMissions()
  return useMemo(
    () => ({
      buildIds: new Set([...active, ...completed].map(({ id }) => id)),
      missionIds: new Set([
        ...missions.map(({ id }) => id),
        ...(sourceDiscussionId ? [sourceDiscussionId] : []),
      ]),
    }),
    [active, completed, missions, sourceDiscussionId],
  )
}
