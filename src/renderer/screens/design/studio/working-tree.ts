import { useEffect, useEffectEvent } from 'react'
import type { StudioBridge } from './bridge.ts'
import { isWorkspaceLiveEvent } from './generation.model.ts'

const ignore = () => {}

/** Tells of every change to the project's files while it is shown; the studio watches one project a window. */
export function useWorkspaceLive(
  studioBridge: () => StudioBridge | undefined,
  projectId: string | null,
  onChange: (paths: string[]) => void,
) {
  const changed = useEffectEvent(onChange)
  useEffect(() => {
    const studio = studioBridge()
    if (!studio || !projectId) return
    const stopListening = studio.onStream(event => {
      if (isWorkspaceLiveEvent(event) && event.projectId === projectId) changed(event.paths)
    })
    studio.watchProject(projectId).catch(ignore)
    return () => {
      stopListening()
      studio.unwatchProject(projectId).catch(ignore)
    }
  }, [studioBridge, projectId])
}
