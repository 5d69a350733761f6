import { Notice } from '../../components/Notice.tsx'
import { useFilmPosts } from '../../data/social.data.ts'
import { accountName, postStatus } from './growth.model.ts'

interface FilmPostsProps {
  mediaId: string | undefined
  /** Every account when absent. */
  accountIds?: readonly string[]
  /** The post that is looked at. */
  besides?: string
}

/** Where a film is posted or is to be, for the founder before they post it there. */
export function FilmPosts({ mediaId, accountIds, besides }: FilmPostsProps) {
  const there = useFilmPosts(mediaId)
    .filter(({ id }) => id !== besides)
    .flatMap(({ destinations }) => destinations)
    .filter(({ accountId }) => accountIds?.includes(accountId) ?? true)
    .map(one => `${accountName(one)} (${postStatus(one.status).label.toLowerCase()})`)
  // One that is posted again and again names each account once.
  const places = [...new Set(there)].join(', ')
  return places && <Notice tone="amb">This film already has a post on {places}.</Notice>
}
