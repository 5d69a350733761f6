import type { SocialPost } from '@quorvane/api-server'
import { platformNames, socialPlatformName } from '@quorvane/operating-contracts'
import { Button, LinkButton } from '../../components/Button.tsx'
import { DecisionCard } from '../../components/DecisionCard.tsx'
import { List } from '../../components/list/List.tsx'
import { ListRow } from '../../components/list/ListRow.tsx'
import { Notice } from '../../components/Notice.tsx'
import { Empty, Failed } from '../../components/ReadState.tsx'
import { Section } from '../../components/Section.tsx'
import type { SocialPostActions } from '../../data/social.data.ts'
import { formatPlanned } from '../../lib/dates.ts'
import { CONNECT } from './connect.ts'
import { type growthToday, postHeadline, postMoment, postWhen } from './growth.model.ts'
import styles from './growth.module.css'
import { PostContent } from './PostContent.tsx'
import { canRetry, StatusChip } from './PostRoom.tsx'

interface GrowthTodayProps {
  today: ReturnType<typeof growthToday>
  /** Unknown until it was read. */
  isConnected: boolean | undefined
  isEmpty: boolean
  actions: SocialPostActions
  /** The founder's, by which posts go out. */
  timezone: string
}

const roomOf = ({ id }: SocialPost) => `/growth/posts/${id}`

/** What the founder should decide or know of now. */
export function GrowthToday({ today, isConnected, isEmpty, actions, timezone }: GrowthTodayProps) {
  const { approve, attention, next, disconnected } = today
  const { busy, error, retry } = actions
  return (
    <>
      {error && <Failed error={error} />}
      {isConnected === false && (
        <Notice
          actions={
            <LinkButton size="small" to={CONNECT}>
              Connect an account
            </LinkButton>
          }
        >
          No social account is connected, so nothing can be published yet. You can already write posts.
        </Notice>
      )}
      {isEmpty && isConnected && (
        <Empty>Posts that wait for you, and what goes out next, will stand here.</Empty>
      )}
      {disconnected.length > 0 && (
        <Section label="Disconnected accounts">
          <List label="Disconnected accounts">
            {disconnected.map(({ id, label, platform }) => (
              <ListRow
                key={id}
                to={CONNECT}
                title={`${label} · ${socialPlatformName(platform)}`}
                cells={['Reconnect']}
              />
            ))}
          </List>
        </Section>
      )}
      {approve.length > 0 && (
        <Section label="Approve">
          <div className={styles.cards}>
            {approve.map(post => (
              <ToApprove key={post.id} post={post} actions={actions} />
            ))}
          </div>
        </Section>
      )}
      {attention.length > 0 && (
        <Section label="Needs attention">
          <List label="Needs attention" lines="two">
            {attention.map(post => (
              <ListRow
                key={post.id}
                to={roomOf(post)}
                title={postHeadline(post)}
                detail={[platformNames(post.destinations), post.lastError].filter(Boolean).join(' · ')}
                cells={[<StatusChip key="status" status={post.status} />]}
                actions={
                  canRetry(post) && (
                    <Button size="small" disabled={busy} onClick={() => retry(post)}>
                      Retry
                    </Button>
                  )
                }
              />
            ))}
          </List>
        </Section>
      )}
      {next.length > 0 && (
        <Section label="Next up">
          <List label="Next up" lines="two">
            {next.map(post => {
              const moment = postMoment(post)
              return (
                <ListRow
                  key={post.id}
                  to={roomOf(post)}
                  title={postHeadline(post)}
                  detail={platformNames(post.destinations)}
                  cells={[moment && formatPlanned(moment, timezone)]}
                />
              )
            })}
          </List>
        </Section>
      )}
    </>
  )
}

function ToApprove({
  post,
  actions: { busy, approve, cancel },
}: {
  post: SocialPost
  actions: SocialPostActions
}) {
  return (
    <DecisionCard
      as="article"
      aria-label={postHeadline(post)}
      title={`Post to ${platformNames(post.destinations)}`}
      className={styles.card}
    >
      <PostContent {...post} waitsAs={post.id} withTime={false} />
      <footer>
        <p>{postWhen(post)}</p>
        <LinkButton to={roomOf(post)} variant="quiet">
          Open
        </LinkButton>
        <Button disabled={busy} onClick={() => cancel(post)}>
          Cancel
        </Button>
        <Button variant="primary" disabled={busy || !post.action} onClick={() => approve(post)}>
          Approve
        </Button>
      </footer>
    </DecisionCard>
  )
}
