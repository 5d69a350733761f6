import { LaterScreen } from '../../components/LaterScreen.tsx'

export function Operations() {
  return (
    <LaterScreen title="Operations">
      Customer support cases will be worked on here; this version can’t show them yet.
    </LaterScreen>
  )
}
