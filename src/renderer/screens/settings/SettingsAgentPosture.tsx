import { LaterScreen } from '../../components/LaterScreen.tsx'

export function SettingsAgentPosture() {
  return (
    <LaterScreen title="Agents">
      How freely agents may act will be decided here; this version has nothing to decide yet.
    </LaterScreen>
  )
}
