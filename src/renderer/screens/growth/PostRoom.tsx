import { LaterScreen } from '../../components/LaterScreen.tsx'

export function PostRoom() {
  return (
    <LaterScreen title="Post">
      A post and its results will be shown here; this version can’t open it yet.
    </LaterScreen>
  )
}
