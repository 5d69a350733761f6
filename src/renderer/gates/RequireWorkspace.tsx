import { useLayoutEffect, useState } from 'react'
import { Navigate, Outlet, useLocation, useNavigate } from 'react-router'
import { useWorkspaceSwitcher } from '../lib/workspace.tsx'
import { WorkspacesUnavailable } from './WorkspacesUnavailable.tsx'

/** Lets screens stand only over a workspace, and brings every switch between two of them home first. */
export function RequireWorkspace() {
  const { active, all, loaded, error, retry } = useWorkspaceSwitcher()
  const slug = active?.workspaceSlug
  const [seen, setSeen] = useState(slug)
  const navigate = useNavigate()
  const { state } = useLocation()
  const switching = Boolean(slug && seen && slug !== seen)
  // The router may change the place later than React changes the workspace: wait for it to have arrived.
  const arrived = state?.switchedTo === slug

  useLayoutEffect(() => {
    if (switching && !arrived) navigate('/', { replace: true, state: { switchedTo: slug } })
    else setSeen(slug)
  }, [switching, arrived, slug, navigate])

  if (error !== null && all.length === 0) return <WorkspacesUnavailable error={error} onRetry={retry} />
  if (loaded && all.length === 0) return <Navigate to="/workspaces/new" replace />
  return switching ? null : <Outlet />
}
