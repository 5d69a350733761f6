import { LoadingIndicator } from '../../components/LoadingIndicator.tsx'
import { Editor } from '../../components/layout/Room.tsx'
import { TopBar } from '../../components/layout/TopBar.tsx'
import { Failed } from '../../components/ReadState.tsx'
import { authClient } from '../../lib/auth-client.ts'
import { useWorkspace } from '../../lib/workspace.tsx'
import { ProjectEditor } from './editor/ProjectEditor.tsx'
import { useVideoProject } from './video.data.ts'

/** Starts afresh for another account, workspace or project. */
export function VideoProjectRoom({ projectId }: { projectId: string }) {
  const accountId = authClient.useSession().data?.user.id
  const workspaceId = useWorkspace()?.workspaceId
  const { project, loading, error, retry } = useVideoProject(projectId)
  if (!accountId || !workspaceId) return null
  if (project)
    return (
      <ProjectEditor key={`${accountId} ${workspaceId} ${projectId}`} project={project} refresh={retry} />
    )
  return (
    <Editor bar={<TopBar back={{ to: '/video', label: 'Back to video projects' }} title="Video project" />}>
      {loading ? (
        <LoadingIndicator label="Loading video project…" />
      ) : (
        <Failed
          error={error ?? 'This video project is unavailable in the current workspace.'}
          retry={retry}
        />
      )}
    </Editor>
  )
}
