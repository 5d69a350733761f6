import type { PostIssue, SocialPost } from '@quorvane/api-server'
import { isPublishable, platformNames } from '@quorvane/operating-contracts'
import { useEffect, useState } from 'react'
import { useNavigate, useSearchParams } from 'react-router'
import { Button, LinkButton } from '../../components/Button.tsx'
import { ConfirmDialog } from '../../components/ConfirmDialog.tsx'
import { TextArea } from '../../components/fields/TextField.tsx'
import { LoadingIndicator } from '../../components/LoadingIndicator.tsx'
import { Editor } from '../../components/layout/Room.tsx'
import { TopBar } from '../../components/layout/TopBar.tsx'
import { List } from '../../components/list/List.tsx'
import { ListRow } from '../../components/list/ListRow.tsx'
import { Notice } from '../../components/Notice.tsx'
import { Failed } from '../../components/ReadState.tsx'
import { Section } from '../../components/Section.tsx'
import { useCreativeRun } from '../../data/creative-runs.data.ts'
import { openDraft } from '../../data/drafts/draft.ts'
import { ownDrafts, useOwnDraft } from '../../data/drafts/own-drafts.ts'
import { useContentProgram } from '../../data/programs.data.ts'
import {
  useSocialAccounts,
  useSocialPost,
  useSocialPostActions,
  useSocialPosts,
} from '../../data/social.data.ts'
import { authClient } from '../../lib/auth-client.ts'
import { deviceZone } from '../../lib/dates.ts'
import { accountDraftKey } from '../../lib/draft-key.ts'
import { failureMessage } from '../../lib/errors.ts'
import { mediaSrc } from '../../lib/media-files.ts'
import { useScope } from '../../lib/scope.ts'
import { useWorkspace } from '../../lib/workspace.tsx'
import styles from './composer.module.css'
import { CONNECT } from './connect.ts'
import { FilmPosts } from './FilmPosts.tsx'
import { accountName, justCancelled, postHeadline } from './growth.model.ts'
import { PostAccounts } from './PostAccounts.tsx'
import { PostMedia } from './PostMedia.tsx'
import { PostPlan } from './PostPlan.tsx'
import {
  draftFromPost,
  draftFromRun,
  draftIssues,
  EMPTY_DRAFT,
  type PostDraft,
  toPostDraft,
  withLatestCut,
} from './post-draft.ts'

/** It stays on this device until it is proposed or thrown away: without a connected account that may take days. */
const posts = ownDrafts<{
  draft: PostDraft
  /** The same for every try, so that an answer that got lost makes no second post. */
  requestKey: string
}>('qv:post-draft', 'local')

const NEW = 'new'

/** A draft belongs to one account and workspace. */
export function PostComposer() {
  const accountId = authClient.useSession().data?.user.id
  const workspaceId = useWorkspace()?.workspaceId
  const [query] = useSearchParams()
  const runId = query.get('runId') ?? ''
  const earlierId = query.get('insteadOf') ?? ''
  useEffect(() => {
    if (accountId && workspaceId) takeUpNameless(accountId, workspaceId)
  }, [accountId, workspaceId])
  if (!accountId || !workspaceId) return null
  return <Composer key={`${accountId} ${workspaceId} ${runId} ${earlierId}`} {...{ runId, earlierId }} />
}

/** What was written before each draft had a name goes on as the new post. */
function takeUpNameless(accountId: string, workspaceId: string) {
  const under = (id?: string) => openDraft(posts, accountDraftKey(posts.name, accountId, workspaceId, id))
  const [nameless, own] = [under(), under(NEW)]
  if (!nameless.value || own.value) return
  own.write({ ...nameless.value, draft: { ...EMPTY_DRAFT, ...nameless.value.draft } })
  nameless.clear()
}

/**
 * The film of a production has a draft of its own, beside the one that the founder may be writing; and so has the
 * correction of a post that isn't out yet.
 */
function Composer({ runId, earlierId }: { runId: string; earlierId: string }) {
  const navigate = useNavigate()
  const isHere = useScope()
  const kept = useOwnDraft(posts, runId || earlierId || NEW)
  const production = useCreativeRun(runId)
  const programId = production.run?.programId ?? ''
  const series = useContentProgram(programId)
  const { state, loading, error, retry } = useSocialAccounts()
  const accounts = (state?.accounts ?? []).filter(
    account => state?.selectedIds.includes(account.id) && isPublishable(account),
  )
  const away = (state?.accounts ?? []).filter(account => !accounts.includes(account))
  const destinations = series.program?.document.destinations
  const { timezone: owners, posts: earlier, loading: readingPosts } = useSocialPosts()
  const timezone = owners ?? deviceZone()
  const corrected = useSocialPost(earlierId)
  const [openedAt] = useState(Date.now)
  const untouched =
    (production.run && draftFromRun(production.run, destinations, accounts)) ||
    (corrected.post && draftFromPost(corrected.post, openedAt, timezone)) ||
    EMPTY_DRAFT
  /** What was typed before its film, its text and its accounts are known would keep them out. */
  const isFilling =
    !kept.value &&
    ((runId !== '' && (production.loading || loading || (programId !== '' && series.loading))) ||
      (earlierId !== '' && (corrected.loading || readingPosts)))
  const [firstKey] = useState(() => crypto.randomUUID())
  const { draft, requestKey } = kept.value
    ? { ...kept.value, draft: withLatestCut(kept.value.draft, untouched) }
    : { draft: untouched, requestKey: firstKey }
  const { busy, propose } = useSocialPostActions()
  const [failure, setFailure] = useState<string | null>(null)
  const [refused, setRefused] = useState<PostIssue[]>([])
  const [discarding, setDiscarding] = useState(false)
  // Proposed at once, it would go out without the film that is on its way.
  const [adding, setAdding] = useState(false)

  const missing = draftIssues(draft, accounts)
  const leftOut = away.filter(({ id }) => draft.destinations[id]).map(accountName)
  const isEmpty = JSON.stringify(draft) === JSON.stringify(untouched)

  function edit(part: Partial<PostDraft>) {
    setFailure(null)
    setRefused([])
    // What it holds by now: a file may arrive after more was written.
    kept.write({
      requestKey,
      draft: { ...withLatestCut(kept.value?.draft ?? untouched, untouched), ...part },
    })
  }

  async function send() {
    if (!state?.connectionId) return
    setFailure(null)
    const stillHere = isHere()
    const sent = kept.capture()
    try {
      const { connectionId } = state
      const proposed = toPostDraft(draft, { connectionId, timezone, accounts })
      const answer = await propose(proposed, requestKey, earlierId)
      if (answer.status === 'refused') return setRefused(answer.issues)
      sent.clearIfUnchanged()
      if (stillHere()) navigate(`/growth/posts/${answer.postId}`, { replace: true })
    } catch (cause) {
      setFailure(failureMessage(cause, 'The post was not proposed.'))
    }
  }

  const general = refused.filter(({ accountId }) => !accountId)
  return (
    <Editor
      bar={
        <TopBar
          back={{ to: '/growth', label: 'Growth' }}
          title={earlierId ? 'Change post' : 'New post'}
          right={
            <>
              {isEmpty ? (
                <LinkButton variant="quiet" to="/growth">
                  Cancel
                </LinkButton>
              ) : (
                <Button disabled={busy} onClick={() => setDiscarding(true)}>
                  Discard…
                </Button>
              )}
              <Button
                variant="primary"
                takesFields
                disabled={missing.length > 0 || adding}
                busy={busy}
                busyLabel="Proposing…"
                onClick={() => void send()}
              >
                Propose
              </Button>
            </>
          }
        />
      }
      notices={
        <>
          {loading && <LoadingIndicator label="Loading accounts…" />}
          {isFilling && <LoadingIndicator label={runId ? 'Loading the final cut…' : 'Loading post…'} />}
          {corrected.error && <Failed error={corrected.error} retry={corrected.retry} />}
          {corrected.post && <Notice>{standingOf(corrected.post)}</Notice>}
          {runId && production.error && <Failed error={production.error} retry={production.retry} />}
          {error && <Failed error={error} retry={retry} />}
          {state && !accounts.length && (
            <Notice
              actions={
                <LinkButton size="small" to={CONNECT}>
                  Connect an account
                </LinkButton>
              }
            >
              No social account can publish yet. What you write stays on this device until you can propose it.
            </Notice>
          )}
          {leftOut.length > 0 && (
            <Notice tone="amb">Left out, since it can’t publish now: {leftOut.join(', ')}.</Notice>
          )}
          <FilmPosts
            mediaId={draft.media[0]?.mediaId}
            accountIds={Object.keys(draft.destinations)}
            besides={earlierId}
          />
          {failure && <Failed error={failure} />}
          {general.map(({ message }) => (
            <Failed key={message} error={message} />
          ))}
        </>
      }
      side={
        <>
          <PostPlan draft={draft} timezone={timezone} onChange={edit} />
          {missing.length > 0 && (
            <ul aria-label="Before you can propose it" className={styles.missing}>
              {missing.map(message => (
                <li key={message}>{message}</li>
              ))}
            </ul>
          )}
        </>
      }
    >
      {!isFilling && (
        <>
          <TextArea
            label="Post text"
            autoFocus
            rows={5}
            value={draft.text}
            onChange={({ target }) => edit({ text: target.value })}
          />
          {draft.renderId ? (
            <FinalCut media={draft.media} />
          ) : (
            <PostMedia
              media={draft.media}
              onChange={change => edit({ media: change(kept.value?.draft.media ?? untouched.media) })}
              onAdding={setAdding}
            />
          )}
          {accounts.length > 0 && (
            <PostAccounts accounts={accounts} draft={draft} refused={refused} onChange={edit} />
          )}
          {isEmpty && !runId && !earlierId && (
            <CancelledPosts
              posts={justCancelled(earlier, Date.now())}
              onTake={post => edit(draftFromPost(post, Date.now(), timezone))}
            />
          )}
        </>
      )}
      {discarding && (
        <ConfirmDialog
          title={earlierId ? 'Discard this change?' : 'Discard this post?'}
          description="What you wrote is deleted. Its images and videos stay in the workspace."
          confirmLabel="Discard"
          onConfirm={() => {
            kept.clear()
            navigate('/growth')
          }}
          onClose={() => setDiscarding(false)}
        />
      )}
    </Editor>
  )
}

function standingOf({ status }: SocialPost) {
  if (status === 'cancelled') return 'The earlier post is cancelled. This one takes its place.'
  return status === 'awaiting_approval' || status === 'scheduled'
    ? 'The earlier post stays as it is until you propose this one, which then waits for your approval in its place.'
    : 'The earlier post is out or on its way, and can’t be changed any more.'
}

function CancelledPosts({ posts, onTake }: { posts: SocialPost[]; onTake(post: SocialPost): void }) {
  if (!posts.length) return null
  return (
    <Section label="Begin with a cancelled post">
      <List label="Cancelled posts">
        {posts.map(post => (
          <ListRow
            key={post.id}
            title={postHeadline(post)}
            detail={platformNames(post.destinations)}
            onOpen={() => onTake(post)}
          />
        ))}
      </List>
    </Section>
  )
}

const FinalCut = ({ media }: Pick<PostDraft, 'media'>) => (
  <Section label="Media">
    {media.map(({ mediaId }) => (
      // biome-ignore lint/a11y/useMediaCaption: it plays as the networks get it
      <video key={mediaId} src={mediaSrc(mediaId)} controls preload="metadata" className={styles.cut} />
    ))}
  </Section>
)
