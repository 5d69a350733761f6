import type { PostDestination, SocialPost } from '@quorvane/api-server'
import { socialPlatformName } from '@quorvane/operating-contracts'
import { Link, useParams } from 'react-router'
import { Button } from '../../components/Button.tsx'
import { Chip } from '../../components/Chip.tsx'
import { Fact, Facts } from '../../components/Facts.tsx'
import { LoadingIndicator } from '../../components/LoadingIndicator.tsx'
import { Editor } from '../../components/layout/Room.tsx'
import { TopBar } from '../../components/layout/TopBar.tsx'
import { Notice } from '../../components/Notice.tsx'
import { Failed } from '../../components/ReadState.tsx'
import { Section } from '../../components/Section.tsx'
import { type SocialPostActions, useSocialPost, useSocialPostActions } from '../../data/social.data.ts'
import { formatDateTime } from '../../lib/dates.ts'
import { postHeadline, postStatus } from './growth.model.ts'
import { PostContent } from './PostContent.tsx'
import styles from './post.module.css'

const BACK = { to: '/growth', label: 'Back to Growth' }

/** One post: what it says, where it stands, and the founder's decisions on it. */
export function PostRoom() {
  const { postId = '' } = useParams()
  return <OpenPost key={postId} postId={postId} />
}

function OpenPost({ postId }: { postId: string }) {
  const { post, loading, error, retry } = useSocialPost(postId)
  const actions = useSocialPostActions()
  if (!post)
    return (
      <Editor bar={<TopBar back={BACK} title="Post" />}>
        {loading ? (
          <LoadingIndicator label="Loading post…" />
        ) : (
          <Failed error={error ?? 'Post unavailable.'} retry={retry} retryLabel="Retry" />
        )}
      </Editor>
    )
  return (
    <Editor
      bar={
        <TopBar back={BACK} title={postHeadline(post)} right={<Decisions post={post} actions={actions} />}>
          <StatusChip status={post.status} />
        </TopBar>
      }
    >
      {actions.error && <Failed error={actions.error} />}
      {post.lastError && (
        <Notice tone={post.unconfirmedExecutionId ? 'amb' : 'crit'}>{post.lastError}</Notice>
      )}
      <PostContent {...post} />
      <Section label="Accounts">
        <Facts>
          {post.destinations.map(destination => (
            <Fact
              key={destination.id}
              label={`${socialPlatformName(destination.platform)} · ${destination.label}`}
            >
              <Delivered postId={post.id} destination={destination} />
              {post.unconfirmedExecutionId && destination.status === 'uncertain' && (
                <Found
                  busy={actions.busy}
                  onSay={published => actions.settle(post, destination.accountId, published)}
                />
              )}
            </Fact>
          ))}
        </Facts>
      </Section>
    </Editor>
  )
}

export const StatusChip = ({ status }: { status: string }) => {
  const { label, tone } = postStatus(status)
  return <Chip tone={tone}>{label}</Chip>
}

export const canRetry = ({ retryableUntil }: SocialPost) =>
  retryableUntil !== null && Date.parse(retryableUntil) > Date.now()

function Decisions({ post, actions }: { post: SocialPost; actions: SocialPostActions }) {
  const { busy, cancel, retry, approve } = actions
  const isWaiting = post.status === 'awaiting_approval'
  return (
    <>
      {(isWaiting || post.status === 'scheduled') && (
        <Button disabled={busy} onClick={() => cancel(post)}>
          Cancel
        </Button>
      )}
      {canRetry(post) && (
        <Button variant="primary" disabled={busy} onClick={() => retry(post)}>
          Retry
        </Button>
      )}
      {isWaiting && (
        <Button variant="primary" disabled={busy || !post.action} onClick={() => approve(post)}>
          Approve
        </Button>
      )}
    </>
  )
}

function Delivered({
  postId,
  destination: { accountId, status, publishedAt, postUrl, error },
}: {
  postId: string
  destination: PostDestination
}) {
  return (
    <span className={styles.delivered}>
      <StatusChip status={status} />
      {publishedAt ? <time dateTime={publishedAt}>{formatDateTime(publishedAt)}</time> : error}
      {postUrl && (
        <a href={postUrl} target="_blank" rel="noopener noreferrer">
          Open the post
        </a>
      )}
      {status === 'published' && postUrl && (
        <Link to={`/growth/ads/new?${new URLSearchParams({ post: postId, account: accountId })}`}>Boost</Link>
      )}
    </span>
  )
}

/** Only the founder can find out, and nothing is published again until then. */
const Found = ({ busy, onSay }: { busy: boolean; onSay(published: boolean): void }) => (
  <span className={styles.found}>
    <Button size="small" disabled={busy} onClick={() => onSay(true)}>
      It was published
    </Button>
    <Button size="small" disabled={busy} onClick={() => onSay(false)}>
      It was not
    </Button>
  </span>
)
