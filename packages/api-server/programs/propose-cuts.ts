// Once a programme's run has its final cut, the post of it waits for the founder's yes.
import type { Services } from '../context.ts'
import type { ActionRow } from '../decisions/action-row.ts'
import { replace } from '../decisions/propose.ts'
import { ZernioRefusal } from '../integrations/zernio/ask-zernio.ts'
import { notify } from '../notifications/notify.ts'
import type { CreativeRun } from '../productions/records.ts'
import { findRun } from '../productions/run.ts'
import { runRecord } from '../productions/run-record.ts'
import { Refusal } from '../refusal.ts'
import type { PostPayload } from '../social/post.ts'
import { checkWithNetworks, type PostDraft, proposePost, UnfitPost } from '../social/propose-post.ts'
import { accountsState } from '../social/social-accounts.ts'
import { usualSettings } from '../social/usual-settings.ts'
import type { Store, Touch } from '../store/store.ts'
import { followCorrection, settleSlot } from './corrected-film.ts'
import { postedAlready, postsOfFilm } from './posts-of-film.ts'
import { editedOf, findProgram, type ProgramRow } from './program.ts'
import type { Slot } from './slot.ts'

export async function proposeCuts(services: Services) {
  const { store } = services
  giveWay(store)
  const open = store.all<Slot>(
    `SELECT s.* FROM program_slots s JOIN creative_runs r ON r.id = s.run_id
       LEFT JOIN creative_renders c ON c.id = r.selected_render_id AND c.review_id IS NOT NULL
       LEFT JOIN social_posts p ON p.id = s.post_id LEFT JOIN actions a ON a.id = p.action_id
     WHERE (s.post_id IS NULL AND s.refusal IS NULL) OR c.media_id <> s.film_id
       -- Turned down for its words, which its agent wrote anew.
       OR (a.ending = 'turned down' AND a.payload ->> '$.reason' IS NOT NULL
           AND r.post_text <> a.payload ->> '$.intent.text')`,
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

/** The founder posted the film in their own words: the programme's post would be a second one. */
export function giveWay(store: Store) {
  const waiting = store.all<Slot>(
    `SELECT s.* FROM program_slots s JOIN social_posts p ON p.id = s.post_id JOIN actions a ON a.id = p.action_id
     WHERE a.status = 'Pending' AND a.payload ->> '$.reason' IS NOT NULL`,
  )
  for (const slot of waiting) {
    const own = actionOf(store, slot)!
    const { intent } = JSON.parse(own.payload) as PostPayload
    const postId = postedAlready(store, slot, intent.media[0]!.mediaId, intent.destinations)
    if (!postId) continue
    store.write(touch => {
      takeBack(store, touch, slot, own)
      store.run('UPDATE program_slots SET post_id = ? WHERE run_id = ?', postId, slot.run_id)
      touch({ workspaceId: slot.workspace_id, entity: 'social', id: slot.post_id! })
    })
  }
}

const chosenFilm = ({ renders, selectedRenderId }: CreativeRun) =>
  renders.find(({ id, status, reviewId }) => id === selectedRenderId && status === 'ready' && reviewId)
    ?.mediaId

async function proposeCut(services: Services, slot: Slot, run: CreativeRun, mediaId: string) {
  const { store } = services
  const film = { mediaId, title: run.brief.title }
  if (store.write(touch => followCorrection(store, touch, slot, film))) return
  const place = { workspaceId: slot.workspace_id, missionId: run.missionId }
  const former = actionOf(store, slot)
  const draft = draftOf(store, findProgram(store, slot.workspace_id, slot.program_id), run, mediaId)
  /** The founder may have written it themselves; where one beside theirs waits already, only what was posted counts. */
  const foundersPost = () =>
    former?.status === 'Pending'
      ? postedAlready(store, slot, mediaId, draft.destinations)
      : postsOfFilm(store, slot.workspace_id, mediaId)[0]?.post_id
  let isChecked = false
  try {
    if (!foundersPost()) await checkWithNetworks(services, slot.workspace_id, draft)
    isChecked = true
    store.write(touch => {
      // Approved while the networks were asked, the former film goes out.
      if (former && !takeBack(store, touch, slot, former)) return
      // Also while the networks were asked.
      const postId = foundersPost() ?? proposePost(services, touch, place, draft)
      settleSlot(store, touch, slot, film, { postId })
    })
  } catch (cause) {
    if (!isNo(cause, isChecked)) throw cause
    store.write(touch => {
      if (former && !takeBack(store, touch, slot, former)) return
      settleSlot(store, touch, slot, film, { refusal: cause.message })
      notify(store, touch, slot.workspace_id, {
        kind: 'media_finished',
        title: `Ready to post: ${film.title}`,
        body: `It waits for you to write the post. ${cause.message}`,
        route: `/growth/posts/new?runId=${run.id}`,
      })
    })
  }
}

/** The post that was proposed of an earlier cut. */
const actionOf = (store: Store, { post_id }: Slot) =>
  store.get<ActionRow>(
    'SELECT a.* FROM actions a JOIN social_posts p ON p.action_id = a.id WHERE p.id = ?',
    post_id,
  )

/** False when the founder has decided on it meanwhile. */
function takeBack(store: Store, touch: Touch, slot: Slot, { id, status }: ActionRow): boolean {
  const now = actionOf(store, slot)
  if (now?.status !== status) return false
  if (status === 'Pending') replace(store, touch, slot.workspace_id, [{ id, mission_id: now.mission_id }])
  store.run('UPDATE program_slots SET post_id = NULL WHERE run_id = ?', slot.run_id)
  return true
}

/** Only the founder can help, as with a consent that nobody gives for them; a network out of reach may answer later. */
const isNo = (cause: unknown, isChecked: boolean): cause is Error =>
  cause instanceof UnfitPost ||
  (cause instanceof Refusal && (isChecked || cause.code === 'PRECONDITION_FAILED')) ||
  (cause instanceof ZernioRefusal && cause.status !== 429)

function draftOf(store: Store, row: ProgramRow, run: CreativeRun, mediaId: string): PostDraft {
  const { title, destinations } = editedOf(row)
  const { connectionId } = accountsState(store, row.workspace_id)
  const media = [{ mediaId }]
  const settingsOn = usualSettings(store, row.workspace_id, media)
  return {
    connectionId: connectionId ?? '',
    text: run.postText ?? run.brief.message,
    media,
    destinations: destinations.map(({ accountId }) => ({
      accountId,
      caption: null,
      settings: settingsOn(accountId),
    })),
    time: { kind: 'on_approval' },
    reason: `The program “${title}” produced it.`,
  }
}
