import { useLayoutEffect, useRef, useState } from 'react'
import { Navigate, Outlet, useLocation, useNavigate } from 'react-router'
import { HeldWorkspace, useWorkspaceSwitcher } from '../lib/workspace.tsx'
import { WorkspacesUnavailable } from './WorkspacesUnavailable.tsx'

/**
 * Lets screens stand only over a workspace, and brings every switch between two of them home. Until the router
 * has arrived there the old workspace stands as it was: no screen ever shows the new one on the old route, and
 * no frame is empty.
 */
export function RequireWorkspace() {
  const { active, all, loaded, error, retry } = useWorkspaceSwitcher()
  const [seen, setSeen] = useState(active)
  const first = useRef(active?.workspaceSlug)
  const navigate = useNavigate()
  const { state } = useLocation()
  const slug = active?.workspaceSlug
  const held = seen && slug && seen.workspaceSlug !== slug && state?.switchedTo !== slug ? seen : null
  const isHeld = held !== null

  useLayoutEffect(() => {
    if (isHeld) navigate('/', { replace: true, state: { switchedTo: slug } })
    else setSeen(active)
  }, [isHeld, slug, active, navigate])

  if (error !== null && all.length === 0) return <WorkspacesUnavailable error={error} onRetry={retry} />
  if (loaded && all.length === 0) return <Navigate to="/workspaces/new" replace />

  const shown = held ?? active
  first.current ??= shown?.workspaceSlug
  // Another workspace gets everything anew; the first one to appear finds the shell already waiting for it.
  const key = shown && shown.workspaceSlug !== first.current ? shown.workspaceSlug : ''
  return (
    <HeldWorkspace key={key} workspace={held}>
      <Outlet />
    </HeldWorkspace>
  )
}
