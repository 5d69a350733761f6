import { LaterScreen } from '../../components/LaterScreen.tsx'

export function Brief() {
  return (
    <LaterScreen title="Brief">
      What happened since you last looked will be told here; this version doesn’t write briefs yet.
    </LaterScreen>
  )
}
