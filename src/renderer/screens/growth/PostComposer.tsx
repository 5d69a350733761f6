import { LaterScreen } from '../../components/LaterScreen.tsx'

export function PostComposer() {
  return (
    <LaterScreen title="New post">Posts will be written here; this version can’t publish yet.</LaterScreen>
  )
}
