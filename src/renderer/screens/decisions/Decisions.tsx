import { LaterScreen } from '../../components/LaterScreen.tsx'

export function Decisions() {
  return (
    <LaterScreen title="Decisions">
      Everything that waits for your approval will be reviewed here; this version can’t show the proposals in
      full yet.
    </LaterScreen>
  )
}
