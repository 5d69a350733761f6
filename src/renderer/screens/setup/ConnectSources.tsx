import { LaterScreen } from '../../components/LaterScreen.tsx'

export function ConnectSources() {
  return (
    <LaterScreen title="Connect sources">
      Connecting the tools your company already uses will start here; it isn’t part of this version yet.
    </LaterScreen>
  )
}
