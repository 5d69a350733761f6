import { LaterScreen } from '../../components/LaterScreen.tsx'

export function Product() {
  return (
    <LaterScreen title="Product">
      Backlog, roadmap and tasks will be kept here; this version can’t show them yet.
    </LaterScreen>
  )
}
