import type { QueueRow } from '@quorvane/api-server'
import { skipToken, useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { inMotion } from '../data/initiatives.model.ts'
import { useMissions } from '../data/mission-board.data.ts'
import { readPutOff } from '../data/put-off.ts'
import { useTRPC } from '../lib/api.ts'
import { useWorkspace } from '../lib/workspace.tsx'

const actionIds = (rows: QueueRow[]) => rows.flatMap(row => (row.kind === 'action' ? row.id : []))

/** The shell's two counts, without the machinery that draws decision cards. */
export function useCommandCenterStatus() {
  const workspace = useWorkspace()
  const missions = useMissions()
  const { data: actions = [] } = useQuery(
    useTRPC().listDecisionQueue.queryOptions(
      workspace ? { workspaceSlug: workspace.workspaceSlug } : skipToken,
      { select: actionIds },
    ),
  )
  const [putOff] = useState(readPutOff)
  return {
    missionsInMotion: missions.filter(inMotion).length,
    pendingApprovals: actions.filter(id => !putOff.includes(id)).length,
  }
}
