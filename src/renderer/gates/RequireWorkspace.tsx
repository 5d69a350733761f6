import { useLayoutEffect, useRef, useState } from 'react'
import { Navigate, Outlet, useLocation, useNavigate } from 'react-router'
import { HeldWorkspace, useWorkspaceSwitcher } from '../lib/workspace.tsx'
import { useKeptFocus } from './kept-focus.ts'
import { usePlaceOwner } from './place-owner.ts'
import { WorkspacesUnavailable } from './WorkspacesUnavailable.tsx'

/**
 * Lets screens stand only over a workspace, and brings every switch between two of them home. Until the router
 * has arrived there the old workspace stands as it was: no screen ever shows the new one on the old route, and
 * no frame is empty. Whoever goes back to a place of another workspace finds that workspace there.
 */
export function RequireWorkspace() {
  useKeptFocus()
  const { active, all, loaded, error, retry, switchTo, places } = useWorkspaceSwitcher()
  const [seen, setSeen] = useState(active)
  const first = useRef(active?.workspaceSlug)
  const navigate = useNavigate()
  const location = useLocation()
  const [known, remember] = usePlaceOwner(places)
  const slug = active?.workspaceSlug
  const owner = location.state?.workspaceSlug ?? known
  const isSwitched = seen !== null && slug !== undefined && seen.workspaceSlug !== slug
  const isHeld = isSwitched && owner !== slug
  const returned = (!isSwitched && owner !== slug && all.find(one => one.workspaceSlug === owner)) || null

  useLayoutEffect(() => {
    if (isHeld) return void navigate('/', { replace: true, state: { workspaceSlug: slug } })
    if (returned) switchTo(returned.workspaceSlug)
    else if (slug) remember(slug)
    setSeen(returned ?? active)
  }, [isHeld, returned, slug, active, remember, navigate, switchTo])

  if (error !== null && all.length === 0) return <WorkspacesUnavailable error={error} onRetry={retry} />
  if (loaded && all.length === 0) return <Navigate to="/workspaces/new" replace />

  const held = isHeld ? seen : returned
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
