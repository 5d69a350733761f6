// What own and outside posts show alike.
import { socialPlatformName } from '@quorvane/operating-contracts'
import type { TableColumn } from '../../../components/table/column.ts'
import { formatDateTime } from '../../../lib/dates.ts'
import styles from './results.module.css'

/**
 * The least a row must have for these cells. Both ResultRow and OutsidePost satisfy it.
 */
interface AnyPost {
  text: string
  mediaKind: string
  platform: string
  accountLabel: string
  postUrl: string | null
  publishedAt: string | null
}

export const PostName = ({ post: { text, mediaKind } }: { post: Pick<AnyPost, 'text' | 'mediaKind'> }) => {
  // Text of nothing but spaces counts as missing, so an "image" post without words is named "image
  // post".
  const name = text.trim() || `${mediaKind} post`
  return (
    <span className={styles.post} title={name}>
      {name}
    </span>
  )
}

/**
 * A function rather than a constant, so that each table gets the column typed for its own rows.
 */
export const postAccount = <Post extends AnyPost>(): TableColumn<Post> => ({
  key: 'account',
  title: 'Account',
  width: 204,
  // Built from the raw platform key, while the cell shows the platform's display name.
  value: ({ platform, accountLabel }) => `${platform} ${accountLabel}`,
  cell({ platform, accountLabel, postUrl }) {
    const account = `${socialPlatformName(platform)} · ${accountLabel}`
    // Without an address the account is plain text, not a dead link.
    return postUrl ? (
      <a href={postUrl} target="_blank" rel="noopener noreferrer" className={styles.link}>
        {account}
      </a>
    ) : (
      account
    )
  },
})

export const postDay = <Post extends AnyPost>(): TableColumn<Post> => ({
  key: 'published',
  title: 'Published',
  // Also one of last year's: "Dec 28, 2026 at 10:48 AM".
  width: 180,
  // The stored timestamp, not the formatted date. Null leaves the cell empty.
  value: ({ publishedAt }) => publishedAt,
  cell: ({ publishedAt }) => publishedAt && formatDateTime(publishedAt),
})
