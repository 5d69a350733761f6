import { LaterScreen } from '../../components/LaterScreen.tsx'

export function Sales() {
  return (
    <LaterScreen title="Sales">
      Prospects, conversations and deals will be followed here; this version can’t show them yet.
    </LaterScreen>
  )
}
