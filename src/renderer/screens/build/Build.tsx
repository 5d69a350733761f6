import { useParams } from 'react-router'
import { BuildList } from './BuildList.tsx'
import { BuildRoom } from './BuildRoom.tsx'

export function Build() {
  const { sessionId } = useParams()
  return sessionId ? <BuildRoom sessionId={sessionId} /> : <BuildList />
}
