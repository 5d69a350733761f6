/*
 * Shows a fixed notice where an outcome will be described, and has no form.
 */
import { LaterScreen } from '../../components/LaterScreen.tsx'

export function NewInitiative() {
  return (
    <LaterScreen title="New Initiative">
      You will describe an outcome here and agents will plan the way to it; this version can’t start one yet.
    </LaterScreen>
  )
}
