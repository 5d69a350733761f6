import { LaterScreen } from '../../components/LaterScreen.tsx'

export function Company() {
  return (
    <LaterScreen title="Library">
      Books, working documents and agents will be kept here; this version can’t show them yet.
    </LaterScreen>
  )
}
