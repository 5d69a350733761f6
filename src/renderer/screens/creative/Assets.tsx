import { LaterScreen } from '../../components/LaterScreen.tsx'

export function Assets() {
  return (
    <LaterScreen title="Assets">
      Generated images and video will be kept here; this version can’t show or make them yet.
    </LaterScreen>
  )
}
