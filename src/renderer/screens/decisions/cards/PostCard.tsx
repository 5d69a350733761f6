import { Link } from 'react-router'
import { PostContent } from '../../growth/embed.ts'
import styles from '../actions.module.css'
import type { CardProps } from './cards.ts'

export const PostCard = ({ payload: { labels, postId, ...post } }: CardProps<'publish_social_post'>) => (
  <>
    <PostContent
      {...post}
      destinations={Object.entries(labels).map(([accountId, label]) => ({ accountId, label }))}
    />
    <PostLink id={postId} />
  </>
)

export const PostLink = ({ id }: { id: string }) => (
  <Link to={`/growth/posts/${encodeURIComponent(id)}`} className={styles.review}>
    Open the post
  </Link>
)
