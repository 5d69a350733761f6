// Asks fal for what it took on until the film is in the library, through restarts and lost connections. Nothing here
// generates anything again: a film that couldn't be saved is downloaded once more.
import { randomUUID } from 'node:crypto'
import { mkdir, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { DAY_MS } from '@quorvane/operating-contracts'
import { z } from 'zod'
import type { Services } from '../context.ts'
import { findAgain } from '../decisions/execution.ts'
import { type FalJob, jobState } from '../integrations/fal/fal-jobs.ts'
import { falAccess } from '../integrations/fal-connection.ts'
import { fetchFile } from '../integrations/outside/fetch-file.ts'
import { lookOften } from '../look-often.ts'
import { incomingFolder, isFilm, keepFile } from '../media/uploads.ts'
import { notFound, Refusal } from '../refusal.ts'
import { fromNow } from '../store/from-now.ts'
import { owned } from '../store/owned.ts'
import { idOf } from '../store/record-id.ts'
import type { Store } from '../store/store.ts'
import { inWorkspace } from '../trpc.ts'
import { TAKEN_ON } from './generate-video.ts'
import { findGeneration, type GenerationRow, jobOf, setProgress, UNDER_WAY_AT_FAL } from './generation.ts'
import { EXPIRED, end, enterLibrary, FORGOTTEN, lose } from './outcomes.ts'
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
