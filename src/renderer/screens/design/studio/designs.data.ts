// Designs that initiatives brought, which this machine may not hold yet.
import type { WorkspaceDesign } from '@quorvane/api-server'
import { skipToken, useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { useTRPC, useTRPCClient } from '../../../lib/api.ts'
import { desktopBridge } from '../../../lib/desktop.ts'
import { failureMessage } from '../../../lib/errors.ts'
import { useWorkspace } from '../../../lib/workspace.tsx'
import { isChangedSince } from '../projects/hand-off.ts'
import { bridge, safeMessage } from './bridge.ts'

const NONE: WorkspaceDesign[] = []

export function useWorkspaceDesigns() {
  const workspace = useWorkspace()
  const input = workspace ? { workspaceSlug: workspace.workspaceSlug } : skipToken
  return { designs: useQuery(useTRPC().listWorkspaceDesigns.queryOptions(input)).data ?? NONE }
}

/** Whether the founder changed a design that an initiative goes by, on this machine and since it was handed off. */
export function useChangedSinceHandOff(jobId: string): boolean {
  const workspaceSlug = useWorkspace()?.workspaceSlug
  const { designs } = useWorkspaceDesigns()
  const design = designs.find(one => one.initiativeId && one.jobId === jobId)
  const { data: projects = [] } = useQuery({
    queryKey: ['studio', 'projects', workspaceSlug],
    queryFn: () => bridge().projects(workspaceSlug!),
    enabled: design !== undefined && workspaceSlug !== undefined && desktopBridge() !== undefined,
    networkMode: 'always',
    retry: false,
    staleTime: 0,
  })
  return design !== undefined && projects.some(project => isChangedSince(project, design))
}

/** Opens a design result as a project on this machine; one that is here already is taken. */
export function useOpenDesignHandoff() {
  const client = useTRPCClient()
  const workspaceSlug = useWorkspace()?.workspaceSlug
  const [opening, setOpening] = useState<string | null>(null)
  const [failure, setFailure] = useState<{ jobId: string; message: string } | null>(null)

  const open = async (jobId: string): Promise<string | null> => {
    if (!workspaceSlug) return null
    setOpening(jobId)
    setFailure(null)
    try {
      const source = await client.getInitiativeDesignSource.query({ workspaceSlug, jobId })
      return (await bridge().openHandoff(workspaceSlug, source)).projectId
    } catch (error) {
      setFailure({ jobId, message: safeMessage(failureMessage(error, 'The design did not open.')) })
      return null
    } finally {
      setOpening(null)
    }
  }
  return { open, opening, failure }
}
