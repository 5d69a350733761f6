import { LaterScreen } from '../../components/LaterScreen.tsx'

export function CxNotes() {
  return (
    <LaterScreen title="Support notes">
      What agents should know when they answer customers will be kept here; this version can’t show it yet.
    </LaterScreen>
  )
}
