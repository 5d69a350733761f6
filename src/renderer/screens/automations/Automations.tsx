import { LaterScreen } from '../../components/LaterScreen.tsx'

export function Automations() {
  return (
    <LaterScreen title="Automations">
      Scheduled and reactive agents will be listed here; this version can’t show them yet.
    </LaterScreen>
  )
}
