import { LaterScreen } from '../../components/LaterScreen.tsx'

export function Observe() {
  return (
    <LaterScreen title="Observe">
      Questions, measures and findings will be listed here; this version can’t show them yet.
    </LaterScreen>
  )
}
