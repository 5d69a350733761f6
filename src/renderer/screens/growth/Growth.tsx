import { LaterScreen } from '../../components/LaterScreen.tsx'

export function Growth() {
  return (
    <LaterScreen title="Growth">
      Posts, ads and what they bring will be followed here; this version can’t show them yet.
    </LaterScreen>
  )
}
