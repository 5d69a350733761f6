import { LaterScreen } from '../../components/LaterScreen.tsx'

export function AdSpend() {
  return (
    <LaterScreen title="Ad spend">
      The ceiling for advertising will be set here; this version can’t spend anything yet.
    </LaterScreen>
  )
}
