import { LaterScreen } from '../../components/LaterScreen.tsx'

export function AutomationRoom() {
  return (
    <LaterScreen title="Automation run">
      What an automation did will be shown here; this version can’t open it yet.
    </LaterScreen>
  )
}
