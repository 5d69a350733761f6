import { LaterScreen } from '../../components/LaterScreen.tsx'

export function ObservationEditor() {
  return (
    <LaterScreen title="Observation">
      What to measure, and how often, will be written here; this version can’t save it yet.
    </LaterScreen>
  )
}
