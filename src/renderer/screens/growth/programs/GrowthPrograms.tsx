import { Empty } from '../../../components/ReadState.tsx'

/** Series of posts that agents make by plan. */
export function GrowthPrograms() {
  return <Empty>Programmes of posts will stand here; this version can’t plan them yet.</Empty>
}
