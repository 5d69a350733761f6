import { skipToken, useQuery, useQueryClient } from '@tanstack/react-query'
import { useTRPC, useTRPCClient } from '../lib/api.ts'
import { useWorkspace } from '../lib/workspace.tsx'
import { loadState } from './load-state.ts'
import { useRefresh } from './refresh.ts'
import { useRequest } from './request.ts'

/** What is written down about the company itself. */
export function useCompanyDocument() {
  const workspace = useWorkspace()
  const artifacts = useQuery(
    useTRPC().listWorkspaceArtifacts.queryOptions(
      workspace ? { workspaceSlug: workspace.workspaceSlug } : skipToken,
    ),
  )
  return {
    document: artifacts.data?.findLast(({ type }) => type === 'company_profile') ?? null,
    ...loadState(artifacts),
  }
}

/** Files a workspace document by its title: a new version where one of exactly that title exists. */
export function useUpsertCompanyDoc() {
  const trpc = useTRPC()
  const client = useTRPCClient()
  const queryClient = useQueryClient()
  const refresh = useRefresh()
  const workspaceSlug = useWorkspace()?.workspaceSlug
  const update = useRequest(client.updateArtifact.mutate)
  const create = useRequest(client.createArtifact.mutate)
  return async (title: string, content: string, tags: string[]): Promise<void> => {
    if (!workspaceSlug) return
    const artifacts = await queryClient.fetchQuery(
      trpc.listWorkspaceArtifacts.queryOptions({ workspaceSlug }, { staleTime: 0 }),
    )
    const existing = artifacts.find(artifact => artifact.title === title)
    if (existing) await update({ artifactId: existing.id, content, tags })
    else await create({ workspaceSlug, title, content, type: 'document', tags })
    refresh(trpc.listWorkspaceArtifacts.pathFilter())
  }
}
