import { LaterScreen } from '../../components/LaterScreen.tsx'

export function CreativeProduction() {
  return (
    <LaterScreen title="Creative production">
      How images and video are made, and at what cost, will be set here; this version has nothing to set yet.
    </LaterScreen>
  )
}
