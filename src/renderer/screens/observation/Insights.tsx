import { LaterScreen } from '../../components/LaterScreen.tsx'

export function Insights() {
  return (
    <LaterScreen title="Metrics">
      Business metrics and saved readings will be shown here; this version can’t read them yet.
    </LaterScreen>
  )
}
