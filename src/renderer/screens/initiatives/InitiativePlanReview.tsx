/*
 * Shows a fixed notice in place of a plan and offers no approval.
 */
import { LaterScreen } from '../../components/LaterScreen.tsx'

export function InitiativePlanReview() {
  return (
    <LaterScreen title="Plan review">
      An Initiative’s plan will be read and approved here; this version can’t show it yet.
    </LaterScreen>
  )
}
