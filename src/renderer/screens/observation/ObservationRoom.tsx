import { LaterScreen } from '../../components/LaterScreen.tsx'

export function ObservationRoom() {
  return (
    <LaterScreen title="Observation">
      A question and its findings will be shown here; this version can’t open it yet.
    </LaterScreen>
  )
}
