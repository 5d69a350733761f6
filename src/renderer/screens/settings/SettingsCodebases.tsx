import { LaterScreen } from '../../components/LaterScreen.tsx'

export function SettingsCodebases() {
  return (
    <LaterScreen title="Working folders">
      The folders that agents may work in will be chosen here; this version can’t list them yet.
    </LaterScreen>
  )
}
