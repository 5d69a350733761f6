import { LaterScreen } from '../../components/LaterScreen.tsx'

export function WorkspaceSetup() {
  return (
    <LaterScreen title="Set up this workspace">
      A conversation about your company will set this workspace up; it isn’t part of this version yet.
    </LaterScreen>
  )
}
