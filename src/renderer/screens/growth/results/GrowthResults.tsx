import {
  useChannelResults,
  useOutsidePosts,
  useSocialAccounts,
  useSocialResults,
} from '../../../data/social.data.ts'
import { ChannelTable } from './ChannelTable.tsx'
import { OutsidePosts } from './OutsidePosts.tsx'
import { PostResults } from './PostResults.tsx'

/** What posts earned, a day and a week after they went out, and what each channel brought. */
export function GrowthResults() {
  const results = useSocialResults()
  const { state: accounts } = useSocialAccounts()
  return (
    <>
      <PostResults {...results} isConnected={accounts?.connected} />
      <OutsidePosts {...useOutsidePosts()} />
      <ChannelTable {...useChannelResults()} />
    </>
  )
}
