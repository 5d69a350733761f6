import { isDesignRequest, type StudioStreamEvent } from '@shared/studio/generation.ts'
import { useMutation } from '@tanstack/react-query'
import { useEffect, useEffectEvent } from 'react'
import { useLocation } from 'react-router'
import { useTRPC } from '../../lib/api.ts'
import { desktopBridge } from '../../lib/desktop.ts'

function outcomeOf(event: StudioStreamEvent) {
  if (event.type === 'workspace-questions') return 'asks'
  if (event.type === 'workspace-done') return 'done'
  return event.type === 'workspace-error' && event.stage !== 'cancelled' ? 'failed' : null
}

/** Tells the founder how the designer’s turn ended, unless they are looking at it. Initiatives tell of their own designs. */
export function useDesignNews(workspaceId: string | undefined) {
  const { pathname } = useLocation()
  const { mutate } = useMutation(useTRPC().tellOfDesignTurn.mutationOptions())
  const hear = useEffectEvent((event: StudioStreamEvent) => {
    const outcome = outcomeOf(event)
    if (!outcome || !('requestId' in event) || isDesignRequest(event.requestId)) return
    if (!workspaceId || (pathname === '/design' && document.hasFocus())) return
    mutate({ workspaceId, outcome, requestId: event.requestId })
  })
  useEffect(() => desktopBridge()?.studio?.onStream(event => hear(event)), [])
}
