// Once a programme's run has its final cut, the post of it waits for the founder's yes.
import { defaultPostSettings } from '@quorvane/operating-contracts'
import type { Services } from '../context.ts'
import { notify } from '../notifications/notify.ts'
import { isGeneratedFilm } from '../productions/generated-film.ts'
import type { CreativeRun } from '../productions/records.ts'
import { findRun } from '../productions/run.ts'
import { runRecord } from '../productions/run-record.ts'
import { Refusal } from '../refusal.ts'
import { checkWithNetworks, type PostDraft, proposePost, UnfitPost } from '../social/propose-post.ts'
import { accountsState } from '../social/social-accounts.ts'
import type { Store } from '../store/store.ts'
import { editedOf, findProgram, type ProgramRow } from './program.ts'

interface OpenSlot {
  run_id: string
  workspace_id: string
  program_id: string
}

export async function proposeCuts(services: Services) {
  const { store } = services
  const open = store.all<OpenSlot>(
    'SELECT * FROM program_slots WHERE post_id IS NULL AND refusal IS NULL ORDER BY rowid',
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

async function proposeCut(services: Services, slot: OpenSlot, run: CreativeRun, mediaId: string) {
  const { store } = services
  const place = { workspaceId: slot.workspace_id, missionId: run.missionId }
  const draft = draftOf(store, findProgram(store, slot.workspace_id, slot.program_id), run, mediaId)
  const settle = (column: 'post_id' | 'refusal', value: string) =>
    store.run(`UPDATE program_slots SET ${column} = ? WHERE run_id = ?`, value, slot.run_id)
  let isChecked = false
  try {
    if (!postOf(store, slot.workspace_id, mediaId))
      await checkWithNetworks(services, slot.workspace_id, draft)
    isChecked = true
    store.write(touch => {
      // The founder may have written it themselves, also while the networks were asked.
      const postId = postOf(store, slot.workspace_id, mediaId) ?? proposePost(services, touch, place, draft)
      settle('post_id', postId)
    })
  } catch (cause) {
    if (!isNo(cause, isChecked)) throw cause
    store.write(touch => {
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

/** Only the founder can help, as with a consent that nobody gives for them; a network out of reach may answer later. */
const isNo = (cause: unknown, isChecked: boolean): cause is Error =>
  cause instanceof UnfitPost ||
  (cause instanceof Refusal && (isChecked || cause.code === 'PRECONDITION_FAILED'))

function draftOf(store: Store, row: ProgramRow, run: CreativeRun, mediaId: string): PostDraft {
  const { title, destinations } = editedOf(row)
  const { accounts, connectionId } = accountsState(store, row.workspace_id)
  // The networks that ask for it are told. A take of its own may have been fetched from fal by hand.
  const isGenerated = run.attempts.length > 0 || isGeneratedFilm(store, row.workspace_id, mediaId)
  return {
    connectionId: connectionId ?? '',
    text: run.postText ?? run.brief.message,
    media: [{ mediaId }],
    destinations: destinations.map(({ accountId }) => {
      const account = accounts.find(({ id }) => id === accountId)
      const settings = account ? defaultPostSettings(account) : {}
      return {
        accountId,
        caption: null,
        settings: { ...settings, ...(isGenerated && 'isAiGenerated' in settings && { isAiGenerated: true }) },
      }
    }),
    time: { kind: 'on_approval' },
    reason: `The program “${title}” produced it.`,
  }
}

const postOf = (store: Store, workspaceId: string, mediaId: string) =>
  store.get<{ id: string }>(
    `SELECT p.id FROM social_posts p JOIN actions a ON a.id = p.action_id, json_each(a.payload, '$.intent.media') m
     WHERE p.workspace_id = ? AND json_extract(m.value, '$.mediaId') = ? ORDER BY p.rowid LIMIT 1`,
    workspaceId,
    mediaId,
  )?.id
