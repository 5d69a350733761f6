// Once a programme's run has its final cut, the post of it waits for the founder's yes.
import { DAY_MS } from '@quorvane/operating-contracts'
import type { Services } from '../context.ts'
import { ZernioRefusal } from '../integrations/zernio/ask-zernio.ts'
import { notify } from '../notifications/notify.ts'
import type { CreativeRun } from '../productions/records.ts'
import { findRun } from '../productions/run.ts'
import { runRecord } from '../productions/run-record.ts'
import { Refusal } from '../refusal.ts'
import { postsOfFilm } from '../social/film-posts.ts'
import { RETRY_MS } from '../social/post.ts'
import { checkWithNetworks, type PostDraft, proposePost, UnfitPost } from '../social/propose-post.ts'
import { accountsState } from '../social/social-accounts.ts'
import { usualSettings } from '../social/usual-settings.ts'
import { fromNow } from '../store/from-now.ts'
import type { Store } from '../store/store.ts'
import { changeFilm } from './corrected-film.ts'
import { editedOf, findProgram } from './program.ts'
import type { Slot } from './slot.ts'

export async function proposeCuts(services: Services) {
  const { store } = services
  const open = store.all<Slot>(
    `SELECT s.* FROM program_slots s JOIN creative_runs r ON r.id = s.run_id
       JOIN creative_renders c ON c.id = r.selected_render_id AND c.review_id IS NOT NULL
       LEFT JOIN social_posts p ON p.id = s.post_id LEFT JOIN actions a ON a.id = p.action_id
     WHERE (s.post_id IS NULL AND s.refusal IS NULL) OR c.media_id <> s.film_id
       -- Turned down for its words, which its agent wrote anew.
       OR (a.ending = 'turned down' AND a.payload ->> '$.reason' IS NOT NULL
           AND c.post_text <> a.payload ->> '$.intent.text')
       -- The founder's own took its place, reached nobody, and can't be published again any more. Of an older one they have
       -- long posted the film by hand, or given it up.
       OR (a.payload ->> '$.reason' IS NULL AND p.ended_at BETWEEN ? AND ? AND NOT EXISTS (
         SELECT 1 FROM json_each(p.deliveries) WHERE value ->> '$.status' NOT IN ('failed', 'expired')))`,
    fromNow(store, -7 * DAY_MS),
    fromNow(store, -RETRY_MS),
  )
  for (const slot of open) {
    const run = runRecord(store, findRun(store, slot.workspace_id, slot.run_id))
    const film = run.state === 'ready' && chosenFilm(run)
    if (film)
      await proposeCut(services, slot, run, film).catch(cause => {
        // Where the networks can't be asked now, the next look tries again.
        if (!(cause instanceof Refusal)) console.error('[programs]', cause)
      })
  }
}

const chosenFilm = ({ renders, selectedRenderId }: CreativeRun) =>
  renders.find(({ id, status, reviewId }) => id === selectedRenderId && status === 'ready' && reviewId)
    ?.mediaId

async function proposeCut(services: Services, slot: Slot, run: CreativeRun, mediaId: string) {
  const { store } = services
  const { workspace_id: workspaceId, run_id: runId } = slot
  const { title } = run.brief
  if (slot.film_id !== mediaId && store.write(touch => changeFilm(store, touch, slot, { mediaId, title })))
    return
  const draft = () => draftOf(store, slot, run, mediaId)
  /** Nothing is left to post where others bring the film everywhere, as the founder's own may. */
  const takenBy = () =>
    draft().destinations.length ? undefined : postsOfFilm(store, workspaceId, mediaId)[0]?.id
  let isChecked = false
  try {
    if (!takenBy()) await checkWithNetworks(services, workspaceId, draft())
    isChecked = true
    store.write(touch => {
      // While the networks were asked, the founder may have chosen another cut, or written for this one.
      if (findRun(store, workspaceId, runId).selected_render_id !== run.selectedRenderId) return
      const place = { workspaceId, missionId: run.missionId }
      const postId = takenBy() ?? proposePost(services, touch, place, draft())
      store.run('UPDATE program_slots SET post_id = ? WHERE run_id = ?', postId, runId)
    })
  } catch (cause) {
    if (!isNo(cause, isChecked)) throw cause
    store.write(touch => {
      store.run('UPDATE program_slots SET post_id = NULL, refusal = ? WHERE run_id = ?', cause.message, runId)
      notify(store, touch, workspaceId, {
        kind: 'media_finished',
        title: `Ready to post: ${title}`,
        body: `It waits for you to write the post. ${cause.message}`,
        route: `/growth/posts/new?runId=${runId}`,
      })
    })
  }
}

/** Only the founder can help, as with a consent that nobody gives for them; a network out of reach may answer later. */
const isNo = (cause: unknown, isChecked: boolean): cause is Error =>
  cause instanceof UnfitPost ||
  (cause instanceof Refusal && (isChecked || cause.code === 'PRECONDITION_FAILED')) ||
  (cause instanceof ZernioRefusal && cause.status !== 429)

/** For the accounts to which no other post brings the film. */
function draftOf(store: Store, slot: Slot, run: CreativeRun, mediaId: string): PostDraft {
  const { workspace_id: workspaceId, program_id } = slot
  const { title, destinations } = editedOf(findProgram(store, workspaceId, program_id))
  const { connectionId } = accountsState(store, workspaceId)
  const media = [{ mediaId }]
  const settingsOn = usualSettings(store, workspaceId, media)
  const there = postsOfFilm(store, workspaceId, mediaId).flatMap(post => post.destinations)
  const left = destinations.filter(one => !there.some(({ accountId }) => accountId === one.accountId))
  return {
    connectionId: connectionId ?? '',
    text: run.postText ?? run.brief.message,
    media,
    destinations: left.map(({ accountId }) => ({
      accountId,
      caption: null,
      settings: settingsOn(accountId),
    })),
    time: { kind: 'on_approval' },
    reason: `The program “${title}” produced it.`,
  }
}
