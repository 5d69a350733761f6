import { LaterScreen } from '../../components/LaterScreen.tsx'

export function Design() {
  return (
    <LaterScreen title="Design">
      Screens and boards will be designed here; this version has no design studio yet.
    </LaterScreen>
  )
}
