import { LaterScreen } from '../../components/LaterScreen.tsx'

export function AdComposer() {
  return <LaterScreen title="New ad">Ads will be prepared here; this version can’t run any yet.</LaterScreen>
}
