/*
 * Shows a fixed notice for an initiative and ignores which one was opened.
 */
import { LaterScreen } from '../../components/LaterScreen.tsx'

export function MissionRoom() {
  return (
    <LaterScreen title="Initiative">
      The conversation, plan and work of an Initiative will live here; this version can’t open it yet.
    </LaterScreen>
  )
}
