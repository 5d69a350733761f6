import type { PageVersion, ProjectSummary } from '@shared/studio/project.ts'
import { useQuery } from '@tanstack/react-query'
import { bridge, safeMessage } from '../studio/bridge.ts'

const NONE: PageVersion[] = []

/** What a page was, or the whole project; read while it is shown, and again once the project changed. */
export function useVersions(project: ProjectSummary | null, pageId: string | null) {
  const hasVersions = project !== null && project.headCheckpoint !== null && !project.damaged
  const subject = `${project?.id} ${pageId}`
  const read = useQuery({
    queryKey: ['studio', 'versions', subject, project?.updatedAt],
    queryFn: () => bridge().versions(project!.id, pageId),
    enabled: hasVersions,
    placeholderData: (known, query) => (query?.queryKey[2] === subject ? known : undefined),
    networkMode: 'always',
    retry: false,
    gcTime: 0,
  })
  return {
    versions: read.data ?? NONE,
    loading: hasVersions && read.isPending,
    error: read.error && safeMessage(read.error),
    retry: read.refetch,
  }
}
