import { LaterScreen } from '../../../components/LaterScreen.tsx'

export function InboxThreadRoom() {
  return (
    <LaterScreen title="Conversation">
      Replies from your channels will be answered here; this version can’t open them yet.
    </LaterScreen>
  )
}
