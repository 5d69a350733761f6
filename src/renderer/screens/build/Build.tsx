import { LaterScreen } from '../../components/LaterScreen.tsx'

export function Build() {
  return (
    <LaterScreen title="Build">Coding sessions will run here; this version can’t show them yet.</LaterScreen>
  )
}
