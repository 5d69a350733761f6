import type { ArtifactVersion } from '@quorvane/api-server'
import { skipToken, useQuery } from '@tanstack/react-query'
import { loadState } from '../../data/load-state.ts'
import { useTRPC } from '../../lib/api.ts'

const NO_VERSIONS: ArtifactVersion[] = []

/** A document as it stands now. Everything that shows the same one shares the read. */
export function useArtifact(id: string | null | undefined) {
  const read = useQuery(useTRPC().getArtifact.queryOptions(id ? { artifactId: id } : skipToken))
  const { loading, ...state } = loadState(read)
  return { artifact: read.data ?? null, loading: Boolean(id) && loading, ...state }
}

/** Newest first; none while they are read or when that failed. */
export const useArtifactVersions = (id: string | null | undefined) =>
  useQuery(useTRPC().listArtifactVersions.queryOptions(id ? { artifactId: id } : skipToken)).data ??
  NO_VERSIONS

/** What one save changed, which never changes afterwards. */
export const useArtifactVersion = (versionId: string | null | undefined) =>
  useQuery(
    useTRPC().getArtifactVersion.queryOptions(versionId ? { versionId } : skipToken, {
      staleTime: Number.POSITIVE_INFINITY,
    }),
  ).data ?? null
