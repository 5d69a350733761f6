// Asks fal for what it took on until the film is in the library, through restarts and lost connections. Nothing here
// generates anything again: a film that couldn't be saved is downloaded once more.
import { randomUUID } from 'node:crypto'
import { createWriteStream } from 'node:fs'
import { mkdir, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { Readable } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import { z } from 'zod'
import type { Services } from '../context.ts'
import type { ActionRow } from '../decisions/action-row.ts'
import { tellConversation } from '../decisions/tell-conversation.ts'
import { jobState } from '../integrations/fal/fal-jobs.ts'
import { falAccess } from '../integrations/fal-connection.ts'
import { lookOften } from '../look-often.ts'
import { registerUpload } from '../media/upload-media.ts'
import { incomingFolder, keepFile } from '../media/uploads.ts'
import { notFound, Refusal } from '../refusal.ts'
import { owned } from '../store/owned.ts'
import { idOf } from '../store/record-id.ts'
import type { Store, Touch } from '../store/store.ts'
import { inWorkspace } from '../trpc.ts'
import {
  findGeneration,
  type GenerationPayload,
  type GenerationRow,
  jobOf,
  setProgress,
} from './generation.ts'
import { linkAsset } from './link-asset.ts'

export const keepGenerating = (services: Services) =>
  lookOften({ everySeconds: services.fal.askSeconds, name: 'creative' }, () => {
    const open = services.store.all<GenerationRow>(
      `SELECT * FROM generations WHERE state IN ('queued', 'running', 'saving')`,
    )
    // A long download holds up no other.
    for (const row of open) void follow(services, row).catch(() => {})
  })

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
    store.write(() => setProgress(store, row.action_id, state, error))
  const told = await jobState(falAccess(services, row.workspace_id), job)
  if (told.kind === 'failed') return end(store, row, 'failed', told.reason)
  if (told.kind !== 'finished') return note(told.kind)
  note('saving')
  try {
    await saveFilm(services, row, told.film)
  } catch (cause) {
    if (cause instanceof Expired) return end(store, row, 'failed', cause.message)
    note('saving', 'The finished video could not be saved yet. Quorvane tries again by itself.')
    throw cause
  }
}

class Expired extends Error {}

/** Whoever asked for it goes on from here. */
const tell = (store: Store, touch: Touch, row: GenerationRow, what: string, text: string) =>
  tellConversation(store, touch, store.get<ActionRow>('SELECT * FROM actions WHERE id = ?', row.action_id)!, {
    what,
    text,
    agent: 'goes on',
  })

const end = (store: Store, row: GenerationRow, state: 'failed', reason: string) =>
  store.write(touch => {
    setProgress(store, row.action_id, state, reason)
    // A founder may look again at what was given up: its agent heard of it then.
    if (row.state !== state) tell(store, touch, row, 'Not made', reason)
  })

async function saveFilm({ store, fal }: Services, row: GenerationRow, address: string) {
  const { protocol, origin } = new URL(address)
  if (protocol !== 'https:' && origin !== new URL(fal.queue).origin)
    throw new Error('fal named a film at an address that is not safe.')
  // Without our key: whoever serves films needs none.
  const response = await fetch(address, { signal: AbortSignal.timeout(30 * 60_000) })
  if (response.status === 404 || response.status === 410)
    throw new Expired('fal no longer holds the finished video. Its account decides how long films are kept.')
  if (!response.ok || !response.body) throw new Error(`A film was answered with ${response.status}.`)
  const file = join(incomingFolder(store), randomUUID())
  await mkdir(incomingFolder(store), { recursive: true, mode: 0o700 })
  try {
    await pipeline(
      Readable.fromWeb(response.body as never),
      createWriteStream(file, { mode: 0o600, flush: true }),
    )
    const { key } = await keepFile(store, row.workspace_id, file, 'video/mp4')
    enterLibrary(store, row, key)
  } finally {
    await rm(file, { force: true })
  }
}

const enterLibrary = (store: Store, row: GenerationRow, storageKey: string) =>
  store.write(touch => {
    const action = store.get<{ payload: string }>('SELECT payload FROM actions WHERE id = ?', row.action_id)!
    const { request } = JSON.parse(action.payload) as GenerationPayload
    const { title, prompt, missionId } = request
    const film = registerUpload(store, row.workspace_id, {
      title,
      storageKey,
      description: prompt.slice(0, 500),
    })
    store.run(
      `UPDATE generations SET state = 'succeeded', error = NULL, media_id = ? WHERE action_id = ?`,
      film.id,
      row.action_id,
    )
    if (missionId) linkAsset(store, touch, { id: missionId, workspace_id: row.workspace_id }, film)
    tell(store, touch, row, 'Ready', `“${title}” is in the library as ${film.id}.`)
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
