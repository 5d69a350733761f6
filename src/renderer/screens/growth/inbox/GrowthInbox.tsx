import { Empty } from '../../../components/ReadState.tsx'

/** What people say to the company on its accounts. */
export function GrowthInbox() {
  return <Empty>Messages, comments and mentions will stand here; this version can’t read them yet.</Empty>
}
