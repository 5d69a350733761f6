import { LaterScreen } from '../../components/LaterScreen.tsx'

export function SettingsIntegrations() {
  return (
    <LaterScreen title="Integrations">
      The tools your company uses will be connected here; this version can’t connect any yet.
    </LaterScreen>
  )
}
