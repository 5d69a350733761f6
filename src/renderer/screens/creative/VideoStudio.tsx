import { LaterScreen } from '../../components/LaterScreen.tsx'

export function VideoStudio() {
  return (
    <LaterScreen title="Video">
      Storyboards, takes and exports will be made here; this version has no video studio yet.
    </LaterScreen>
  )
}
