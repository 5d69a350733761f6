// Once a programme's run has its final cut, the post of it waits for the founder's yes.
import { publishPostAction } from '@quorvane/operating-contracts'
import type { Services } from '../context.ts'
import type { ActionRow } from '../decisions/action-row.ts'
import { replace } from '../decisions/propose.ts'
import { notify } from '../notifications/notify.ts'
import type { CreativeRun } from '../productions/records.ts'
import { findRun } from '../productions/run.ts'
import { runRecord } from '../productions/run-record.ts'
import { Refusal } from '../refusal.ts'
import { checkWithNetworks, type PostDraft, proposePost, UnfitPost } from '../social/propose-post.ts'
import { accountsState } from '../social/social-accounts.ts'
import { usualSettings } from '../social/usual-settings.ts'
import type { Store, Touch } from '../store/store.ts'
import { editedOf, findProgram, type ProgramRow } from './program.ts'

interface Slot {
  run_id: string
  workspace_id: string
  program_id: string
  post_id: string | null
}

export async function proposeCuts(services: Services) {
  const { store } = services
  const open = store.all<Slot>(
    `SELECT * FROM program_slots WHERE post_id IS NULL AND refusal IS NULL
     UNION ALL SELECT s.* FROM program_slots s JOIN social_posts p ON p.id = s.post_id JOIN actions a ON a.id = p.action_id
       JOIN creative_runs r ON r.id = s.run_id JOIN creative_renders c ON c.id = r.selected_render_id
       WHERE ${IS_OUTDATED}`,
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

/** The post (action a) waits or was turned down, and its film was corrected since (render c). */
const IS_OUTDATED = `a.status IN ('Pending', 'Rejected') AND c.review_id IS NOT NULL
  AND NOT EXISTS (SELECT 1 FROM json_each(a.payload, '$.intent.media') m WHERE m.value ->> 'mediaId' = c.media_id)`

const chosenFilm = ({ renders, selectedRenderId }: CreativeRun) =>
  renders.find(({ id, status, reviewId }) => id === selectedRenderId && status === 'ready' && reviewId)
    ?.mediaId

async function proposeCut(services: Services, slot: Slot, run: CreativeRun, mediaId: string) {
  const { store } = services
  const place = { workspaceId: slot.workspace_id, missionId: run.missionId }
  const former = actionOf(store, slot)
  const draft =
    withFoundersWords(former, mediaId) ??
    draftOf(store, findProgram(store, slot.workspace_id, slot.program_id), run, mediaId)
  const settle = (column: 'post_id' | 'refusal', value: string) =>
    store.run(`UPDATE program_slots SET ${column} = ? WHERE run_id = ?`, value, slot.run_id)
  let isChecked = false
  try {
    if (!postOf(store, slot.workspace_id, mediaId))
      await checkWithNetworks(services, slot.workspace_id, draft)
    isChecked = true
    store.write(touch => {
      // Approved while the networks were asked, the former film goes out.
      if (former && !takeBack(store, touch, slot, former)) return
      // The founder may have written it themselves, also while the networks were asked.
      const postId = postOf(store, slot.workspace_id, mediaId) ?? proposePost(services, touch, place, draft)
      settle('post_id', postId)
    })
  } catch (cause) {
    if (!isNo(cause, isChecked)) throw cause
    store.write(touch => {
      if (former && !takeBack(store, touch, slot, former)) return
      settle('refusal', cause.message)
      notify(store, touch, slot.workspace_id, {
        kind: 'media_finished',
        title: `Ready to post: ${run.brief.title}`,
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

/** What the founder wrote and still waits goes with the corrected film; what the programme wrote is written anew. */
function withFoundersWords(former: ActionRow | undefined, mediaId: string): PostDraft | null {
  if (former?.status !== 'Pending') return null
  const { connectionId, reason, intent } = publishPostAction.payload.parse(JSON.parse(former.payload))
  return reason === null ? { ...intent, connectionId, media: [{ mediaId }] } : null
}

/** Only the founder can help, as with a consent that nobody gives for them; a network out of reach may answer later. */
const isNo = (cause: unknown, isChecked: boolean): cause is Error =>
  cause instanceof UnfitPost ||
  (cause instanceof Refusal && (isChecked || cause.code === 'PRECONDITION_FAILED'))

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

/** One that gave way to the post of another cut, or was turned down, posts nothing any more. */
const postOf = (store: Store, workspaceId: string, mediaId: string) =>
  store.get<{ id: string }>(
    `SELECT p.id FROM social_posts p JOIN actions a ON a.id = p.action_id, json_each(a.payload, '$.intent.media') m
     WHERE p.workspace_id = ? AND json_extract(m.value, '$.mediaId') = ? AND a.status NOT IN ('Superseded', 'Rejected')
     ORDER BY p.rowid LIMIT 1`,
    workspaceId,
    mediaId,
  )?.id
