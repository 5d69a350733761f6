import { LaterScreen } from '../../components/LaterScreen.tsx'

export function AutomationEditor() {
  return (
    <LaterScreen title="Automation">
      What an agent does on its own, and when, will be written here; this version can’t save it yet.
    </LaterScreen>
  )
}
