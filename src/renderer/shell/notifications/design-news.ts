import { CUT_OFF, isDesignRequest, type StudioStreamEvent } from '@shared/studio/generation.ts'
import { useMutation } from '@tanstack/react-query'
import { useEffect, useEffectEvent } from 'react'
import { useTRPC } from '../../lib/api.ts'
import { desktopBridge } from '../../lib/desktop.ts'
import { shownDesign } from '../../lib/shown-design.ts'

function outcomeOf(event: StudioStreamEvent) {
  if (event.type === 'workspace-questions') return 'asks'
  if (event.type === 'workspace-done') return 'done'
  if (event.type !== 'workspace-error') return null
  // Whoever stopped it needn't hear that it ended.
  return event.stage !== 'cancelled' || event.message === CUT_OFF ? 'failed' : null
}

/** The founder may go on in another workspace while the designer works: the one in which each turn began, by its request. */
const workspaceOf = new Map<string, string>()

/** Tells the founder how the designer’s turn ended, unless they are looking at it. Initiatives tell of their own designs. */
export function useDesignNews(workspaceId: string | undefined) {
  const { mutate } = useMutation(useTRPC().tellOfDesignTurn.mutationOptions())
  const hear = useEffectEvent((event: StudioStreamEvent) => {
    if (!workspaceId || !('requestId' in event) || isDesignRequest(event.requestId)) return
    const { projectId, requestId } = event
    if (event.type === 'workspace-accepted') workspaceOf.set(requestId, workspaceId)
    const outcome = outcomeOf(event)
    const owner = workspaceOf.get(requestId) ?? workspaceId
    if (!outcome || (shownDesign.get() === projectId && document.hasFocus())) return
    mutate({ workspaceId: owner, outcome, projectId, requestId })
  })
  useEffect(() => desktopBridge()?.studio?.onStream(event => hear(event)), [])
}
