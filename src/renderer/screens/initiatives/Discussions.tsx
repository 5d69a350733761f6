/*
 * Shows a fixed notice where discussions will be, with no state or data.
 */
import { LaterScreen } from '../../components/LaterScreen.tsx'

export function Discussions() {
  return (
    <LaterScreen title="Discussions">
      You will think things through with your company’s agents here; this version can’t hold discussions yet.
    </LaterScreen>
  )
}
