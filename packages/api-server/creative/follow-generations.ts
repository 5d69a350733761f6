// Asks fal for what it took on until the film is in the library, through restarts and lost connections. Nothing here
// generates anything again: a film that couldn't be saved is downloaded once more.
import { randomUUID } from 'node:crypto'
import { mkdir, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { DAY_MS } from '@quorvane/operating-contracts'
import { z } from 'zod'
import type { Services } from '../context.ts'
import { conversationById } from '../conversations/conversation.ts'
import type { ActionRow } from '../decisions/action-row.ts'
import { findAgain, loseTrack } from '../decisions/execution.ts'
import { tellConversation } from '../decisions/tell-conversation.ts'
import { type FalJob, jobState } from '../integrations/fal/fal-jobs.ts'
import { falAccess } from '../integrations/fal-connection.ts'
import { fetchFile } from '../integrations/outside/fetch-file.ts'
import { lookOften } from '../look-often.ts'
import { registerUpload } from '../media/upload-media.ts'
import { incomingFolder, isFilm, keepFile } from '../media/uploads.ts'
import { notify } from '../notifications/notify.ts'
import { notFound, Refusal } from '../refusal.ts'
import { fromNow } from '../store/from-now.ts'
import { owned } from '../store/owned.ts'
import { idOf } from '../store/record-id.ts'
import type { Store, Touch } from '../store/store.ts'
import { inWorkspace } from '../trpc.ts'
import { TAKEN_ON } from './generate-video.ts'
import {
  findGeneration,
  type GenerationPayload,
  type GenerationRow,
  jobOf,
  setProgress,
  UNDER_WAY_AT_FAL,
} from './generation.ts'
import { linkAsset } from './link-asset.ts'
import { noteLetIn, noteShutOut } from './shut-out.ts'

/** fal may know it again, as when the account that made it is connected again. */
const LOST = `state = 'uncertain' AND request_id IS NOT NULL`

export function keepGenerating(services: Services) {
  const { askSeconds } = services.fal
  const keepLooking = (everySeconds: number, where: string) =>
    lookOften({ everySeconds, name: 'creative' }, () => {
      // A long download holds up no other.
      for (const row of services.store.all<GenerationRow>(`SELECT * FROM generations WHERE ${where}`))
        void follow(services, row).catch(() => {})
    })
  const stops = [keepLooking(askSeconds, UNDER_WAY_AT_FAL), keepLooking(20 * askSeconds, LOST)]
  return () => {
    for (const stop of stops) stop()
  }
}

/** One look at a time for each, whoever asks. */
const underWay = new WeakMap<Store, Map<string, Promise<void>>>()

function follow(services: Services, row: GenerationRow): Promise<void> {
  const looks = underWay.get(services.store) ?? new Map<string, Promise<void>>()
  underWay.set(services.store, looks)
  const running = looks.get(row.action_id)
  if (running) return running
  const look = lookAt(services, row).finally(() => looks.delete(row.action_id))
  looks.set(row.action_id, look)
  return look
}

async function lookAt(services: Services, row: GenerationRow) {
  const { store } = services
  const job = jobOf(row)
  if (!job) return
  const note = (state: GenerationRow['state'], error?: string) =>
    store.write(touch => {
      setProgress(store, row.action_id, state, error)
      findAgain(services, touch, row.action_id, TAKEN_ON)
    })
  const told = await ask(services, row, job)
  if (row.shut_out_since) store.write(touch => noteLetIn(store, touch, row))
  if (told.kind === 'forgotten') return lose(services, row, FORGOTTEN)
  if (told.kind === 'failed') return end(services, row, told.reason)
  if (told.kind !== 'finished') return note(told.kind)
  if (row.state !== 'uncertain') note('saving')
  try {
    if (!(await saveFilm(services, row, told.film))) lose(services, row, EXPIRED)
  } catch (cause) {
    note('saving', 'The finished video could not be saved yet. Quorvane tries again by itself.')
    throw cause
  }
}

/** fal decides how long it keeps a film, and whoever left it for good is asked what became of theirs. */
const GIVE_UP_MS = 14 * DAY_MS

async function ask(services: Services, row: GenerationRow, job: FalJob) {
  const { store } = services
  try {
    return await jobState(falAccess(services, row.workspace_id), job)
  } catch (cause) {
    if (!(cause instanceof Refusal)) throw cause
    store.write(touch => {
      if (row.shut_out_since && row.shut_out_since <= fromNow(store, -GIVE_UP_MS)) {
        noteLetIn(store, touch, row)
        lose(services, row, cause.message)
      } else noteShutOut(store, touch, row, cause.message)
    })
    throw cause
  }
}

const FORGOTTEN =
  'fal does not know this request now. Is another fal account connected? Look there whether it made the video.'
const EXPIRED = 'fal no longer holds the finished video. Its account decides how long films are kept.'

/** It may be paid for, so its agent hears nothing that would make it ask again. The founder is asked once. */
const lose = (services: Services, { state, action_id: id }: GenerationRow, reason: string) =>
  services.store.write(touch => {
    if (state === 'uncertain' || state === 'failed') return
    setProgress(services.store, id, 'uncertain', reason)
    loseTrack(services, touch, id, reason)
  })

/** Whoever asked for it goes on from here. Of a production the founder hears once its cut is there. */
function tell(store: Store, touch: Touch, row: GenerationRow, isMade: boolean, text: string) {
  const action = store.get<ActionRow>('SELECT * FROM actions WHERE id = ?', row.action_id)!
  const what = isMade ? 'Ready' : 'Not made'
  tellConversation(store, touch, action, { what, text, agent: 'goes on' })
  const missionId = action.mission_id
  if (missionId && conversationById(store, missionId).kind === 'production') return
  const { request } = JSON.parse(action.payload) as GenerationPayload
  notify(store, touch, row.workspace_id, {
    kind: isMade ? 'media_finished' : 'media_failed',
    title: `${what}: ${request.title}`,
    body: isMade ? 'It is in your library.' : text,
    route: `/assets?generation=${row.action_id}`,
  })
}

const end = (services: Services, row: GenerationRow, reason: string) =>
  services.store.write(touch => {
    const { store } = services
    setProgress(store, row.action_id, 'failed', reason)
    findAgain(services, touch, row.action_id, TAKEN_ON)
    // A founder may look again at what was given up: its agent heard of it then.
    if (row.state !== 'failed') tell(store, touch, row, false, reason)
  })

/** False when it is no longer there. */
async function saveFilm(services: Services, row: GenerationRow, address: string): Promise<boolean> {
  const { store, fal } = services
  const file = join(incomingFolder(store), randomUUID())
  await mkdir(incomingFolder(store), { recursive: true, mode: 0o700 })
  try {
    if (!(await fetchFile(address, file, new URL(fal.queue).origin))) return false
    if (!(await isFilm(file))) throw new Error('What lies at the address of a film is none.')
    const { key } = await keepFile(store, row.workspace_id, file, 'video/mp4')
    enterLibrary(services, row, key)
    return true
  } finally {
    await rm(file, { force: true })
  }
}

const enterLibrary = (services: Services, row: GenerationRow, storageKey: string) =>
  services.store.write(touch => {
    const { store } = services
    const action = store.get<{ payload: string }>('SELECT payload FROM actions WHERE id = ?', row.action_id)!
    const { request } = JSON.parse(action.payload) as GenerationPayload
    const { title, prompt, missionId } = request
    const film = registerUpload(store, touch, row.workspace_id, {
      title,
      storageKey,
      description: prompt.slice(0, 500),
    })
    store.run(
      `UPDATE generations SET state = 'succeeded', error = NULL, media_id = ? WHERE action_id = ?`,
      film.id,
      row.action_id,
    )
    findAgain(services, touch, row.action_id, TAKEN_ON)
    if (missionId) linkAsset(store, touch, { id: missionId, workspace_id: row.workspace_id }, film)
    tell(store, touch, row, true, `“${title}” is in the library as ${film.id}.`)
  })

/** Also gives a film that was given up another chance: it is paid for. */
export const refreshMediaGeneration = inWorkspace
  .input(z.object({ actionId: idOf('actions') }))
  .mutation(async ({ ctx, input }): Promise<void> => {
    const action = owned<{ workspace_id: string }>(ctx.store, ctx.account.id, 'actions', input.actionId)
    if (action.workspace_id !== ctx.workspace.id) throw notFound('decision')
    const row = findGeneration(ctx.store, input.actionId)
    if (!row || row.state === 'succeeded') return
    await follow(ctx, row).catch(cause => {
      if (cause instanceof Refusal) throw cause
      throw new Refusal('BAD_REQUEST', 'fal does not tell of this video now. Try again in a minute.')
    })
  })
