import { Empty } from '../../../components/ReadState.tsx'

/** What posts earned, a day and a week after they went out. */
export function GrowthResults() {
  return <Empty>What your posts earned will stand here; this version can’t show it yet.</Empty>
}
