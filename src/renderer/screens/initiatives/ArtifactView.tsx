/*
 * Shows a fixed notice in place of a document and reads no data.
 */
import { LaterScreen } from '../../components/LaterScreen.tsx'

export function ArtifactView() {
  return (
    <LaterScreen title="Document">
      Documents that agents write will be read here; this version can’t open them yet.
    </LaterScreen>
  )
}
