import { useParams } from 'react-router'
import { ProjectShelf } from './ProjectShelf.tsx'
import { VideoProjectRoom } from './VideoProjectRoom.tsx'

export function VideoStudio() {
  const { projectId } = useParams()
  return projectId ? <VideoProjectRoom projectId={projectId} /> : <ProjectShelf />
}
