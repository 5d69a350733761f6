import { useParams } from 'react-router'
import { ProjectShelf } from './ProjectShelf.tsx'
import { CreativeRunRoom } from './production/CreativeRunRoom.tsx'
import { VideoProjectRoom } from './VideoProjectRoom.tsx'

export function VideoStudio() {
  const { runId, projectId } = useParams()
  if (runId) return <CreativeRunRoom key={runId} runId={runId} />
  return projectId ? <VideoProjectRoom projectId={projectId} /> : <ProjectShelf />
}
