import { PostContent } from '../../growth/embed.ts'
import { Covers } from './Covers.tsx'
import type { CardProps } from './card-props.ts'
import { Reason } from './Written.tsx'

export const PostCard = ({
  payload: { labels, postId, reason, ...post },
  item,
}: CardProps<'publish_social_post'>) => (
  <Covers
    item={item}
    link={postLink(postId)}
    words={
      <PostContent
        {...post}
        waitsAs={postId}
        reason={null}
        destinations={Object.entries(labels).map(([accountId, label]) => ({ accountId, label }))}
      />
    }
  >
    <Reason text={reason} />
  </Covers>
)

export const postLink = (id: string) => ({
  to: `/growth/posts/${encodeURIComponent(id)}`,
  label: 'Open the post',
})
