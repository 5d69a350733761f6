import type { PostDestination, SocialPost } from '@quorvane/api-server'
import { Link, useParams } from 'react-router'
import { Button, LinkButton } from '../../components/Button.tsx'
import { Chip } from '../../components/Chip.tsx'
import { LoadingIndicator } from '../../components/LoadingIndicator.tsx'
import { Editor } from '../../components/layout/Room.tsx'
import { TopBar } from '../../components/layout/TopBar.tsx'
import { Notice } from '../../components/Notice.tsx'
import { Failed } from '../../components/ReadState.tsx'
import { Section } from '../../components/Section.tsx'
import type { TableColumn } from '../../components/table/column.ts'
import { Table } from '../../components/table/Table.tsx'
import { Unconfirmed } from '../../components/Unconfirmed.tsx'
import { useFailureAt } from '../../data/drafts/late-failure.ts'
import {
  type SocialPostActions,
  useSocialPost,
  useSocialPostActions,
  useSocialResults,
} from '../../data/social.data.ts'
import { formatDateTime } from '../../lib/dates.ts'
import { accountName, postHeadline, postStatus } from './growth.model.ts'
import { PostContent } from './PostContent.tsx'
import styles from './post.module.css'
import { Reading } from './results/Reading.tsx'
import { boostPath, isWorthBoosting, type ResultRow, resultRows } from './results/readings.ts'

const BACK = { to: '/growth', label: 'Growth' }

/** One post: what it says, where it stands, and the founder's decisions on it. */
export function PostRoom() {
  const { postId = '' } = useParams()
  return <OpenPost key={postId} postId={postId} />
}

function OpenPost({ postId }: { postId: string }) {
  const { post, loading, error, retry } = useSocialPost(postId)
  const actions = useSocialPostActions(postId)
  const failure = useFailureAt(post?.status ?? '', actions.error)
  const results = resultRows(useSocialResults().rows.filter(row => row.postId === postId))
  if (!post)
    return (
      <Editor bar={<TopBar back={BACK} title="Post" />}>
        {loading ? (
          <LoadingIndicator label="Loading post…" />
        ) : (
          <Failed error={error ?? 'Post unavailable.'} retry={retry} />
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
      {failure && <Failed error={failure} />}
      {post.lastError && (
        <Notice tone={post.status === 'uncertain' ? 'amb' : 'crit'}>{post.lastError}</Notice>
      )}
      <PostContent {...post} waitsAs={post.action ? post.id : undefined} />
      <Section label="Accounts">
        <Table
          label="Accounts"
          columns={ACCOUNTS}
          rows={post.destinations.map(destination => ({
            destination,
            result: results.find(({ destinationId }) => destinationId === destination.id),
          }))}
          rowId={({ destination }) => destination.id}
        />
      </Section>
      {post.unconfirmedExecutionId &&
        post.destinations.map(
          destination =>
            destination.status === 'uncertain' && (
              <Unconfirmed
                key={destination.id}
                busy={actions.busy}
                onSay={published => actions.settle(post, destination.accountId, published)}
              >
                <b>{accountName(destination)}</b> Look there whether the post stands.
              </Unconfirmed>
            ),
        )}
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
        <>
          <LinkButton to={`/growth/posts/new?insteadOf=${post.id}`}>Change</LinkButton>
          <Button disabled={busy} onClick={() => cancel(post)}>
            Cancel
          </Button>
        </>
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

interface Delivery {
  destination: PostDestination
  result: ResultRow | undefined
}

/** How the post was delivered on each account, and what it earned there. */
const ACCOUNTS: TableColumn<Delivery>[] = [
  {
    key: 'account',
    title: 'Account',
    width: 176,
    cell: ({ destination }) => (
      <span className={styles.delivered}>
        {destination.postUrl ? (
          <a href={destination.postUrl} target="_blank" rel="noopener noreferrer" className={styles.link}>
            {accountName(destination)}
          </a>
        ) : (
          accountName(destination)
        )}
      </span>
    ),
  },
  {
    key: 'status',
    title: 'Status',
    width: 184,
    cell: ({ destination: { status, publishedAt, error } }) => (
      <span className={styles.delivered}>
        <StatusChip status={status} />
        {publishedAt ? <time dateTime={publishedAt}>{formatDateTime(publishedAt)}</time> : error}
      </span>
    ),
  },
  {
    key: 'one',
    title: 'Day 1',
    width: 160,
    cell: ({ result }) => <Reading reading={result?.dayOne ?? null} />,
  },
  {
    key: 'seven',
    title: 'Day 7',
    width: 184,
    cell: ({ result }) => (
      <span className={styles.delivered}>
        <Reading reading={result?.daySeven ?? null} />
        {result && isWorthBoosting(result) && (
          <Link to={boostPath(result)} className={styles.link}>
            Boost
          </Link>
        )}
      </span>
    ),
  },
]
