import { LaterScreen } from '../../../components/LaterScreen.tsx'

export function ProgramRoom() {
  return (
    <LaterScreen title="Content programme">
      A programme of posts will be planned here; this version can’t open it yet.
    </LaterScreen>
  )
}
