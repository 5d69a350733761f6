// What a paid video counts for, whatever became of it: in the founder's day, and in the production that asked for it.
import { randomUUID } from 'node:crypto'
import { mkdir, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { uploadFolder } from '../media/uploads.ts'
import { calls } from '../sample/sample-agent.ts'
import { startFal } from '../testing/fal-stand-in.ts'
import { type FounderAtWork, founderAtWork } from '../testing/founder-at-work.ts'
import { paidVideo, production } from '../testing/requests/films.ts'
import { until } from '../testing/test-server.ts'

const DAY = 24 * 60 * 60_000
/** Ten seconds at 720p. */
const PRICE = 463
let fal: Awaited<ReturnType<typeof startFal>>
let at: FounderAtWork
let own: { workspaceSlug: string }
let workspaceId: string
/** Noon, so that no test runs over midnight. */
const noon = new Date().setUTCHours(12, 0, 0, 0) - Date.now()
let later = 0

beforeAll(async () => {
  fal = await startFal()
  at = await founderAtWork({ fal: fal.settings, now: () => new Date(Date.now() + noon + later) })
})
afterAll(async () => {
  await at.close()
  await fal.close()
})
beforeEach(async () => {
  later = 0
  fal.state.jobs = []
  fal.faults.length = 0
  const workspace = await at.founder.createWorkspace({ name: 'Harbour', timezone: 'UTC' })
  workspaceId = workspace.id
  own = { workspaceSlug: workspace.slug }
  await at.founder.saveFalConnection({ workspaceId, key: fal.state.key })
})

const videos = async () => (await at.founder.listCreativeLibrary(own)).generations
const approve = (actionId: string, expectedActionHash: string) =>
  at.founder.decideAction({ actionId, decision: 'approve', expectedActionHash })

async function another() {
  const { id } = await at.founder.proposeMediaGeneration({ ...own, request: paidVideo })
  return approve(id, (await videos()).find(one => one.id === id)!.actionHash)
}

/** A production whose agent asked for a video that the founder approved. */
async function bought() {
  const { runId } = await production({ founder: at.founder, own })
  const run = async () => (await at.founder.getCreativeRun({ ...own, runId }))!
  await at.founder.resumeCreativeRun({ ...own, runId, expectedRevision: 0 })
  const scenes = [{ title: 'Dawn', prompt: 'Boats', durationSeconds: 10 }]
  const [saved] = (await at.agent.reports(
    runId,
    calls('save_candidate', { title: 'Dawn', script: '', scenes }),
  )) as [{ projectId: string; scenes: { id: string }[] }]
  const take = {
    projectId: saved.projectId,
    sceneId: saved.scenes[0]!.id,
    prompt: 'Boats',
    durationSeconds: 10,
  }
  await at.agent.reports(runId, calls('generate_take', take))
  await at.agent.ends(runId)
  const [action] = (await run()).pendingActions
  await approve(action!.id, action!.hash)
  return run
}

it.each([
  ['that fal refused', 422, 'failed', 0, 0],
  ['that fal may have taken on', 'lost', 'uncertain', 0, PRICE],
  ['that failed after fal took it on', null, 'failed', PRICE, PRICE],
] as const)('knows what a video %s counts for', async (_, does, state, accountedCents, reservedCents) => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const policy = await at.founder.getCreativePolicy(own)
  await at.founder.setCreativePolicy({
    ...own,
    expectedRevision: policy.revision,
    policy: { ...policy, dailyLimitCents: 2 * PRICE - 1 },
  })
  if (does) fal.faults.push({ on: 'POST /bytedance', does })
  const run = await bought()
  fal.state.finish({ status: 422, body: { detail: 'Content policy.' } })
  await until(async () => (await videos())[0]!.state === state, state)
  expect((await run()).costs).toEqual({ accountedCents, reservedCents, actualCents: null })

  fal.faults.length = 0
  if (reservedCents) {
    await expect(another()).rejects.toThrow('only $4.62 of today’s limit for videos is left')
    later = DAY
  }
  await another()
  expect((await videos())[0]!.state).toBe('queued')
})

it('estimates the seconds of a reference video like those of the new one', async () => {
  const { store } = at.services
  const key = randomUUID()
  const folder = uploadFolder(store, workspaceId)
  await mkdir(folder, { recursive: true })
  await writeFile(join(folder, key), 'film')
  const common = { workspace_id: workspaceId, mime_type: 'video/mp4', created_at: store.now().toISOString() }
  store.write(() => store.insert('uploads', { ...common, key, bytes: 4, seconds: 6 }))
  const film = { ...own, title: 'Pier', storageKey: key, mimeType: 'video/mp4' }
  const { id } = await at.founder.uploadMedia(film)
  const referring = { ...paidVideo, mode: 'reference-to-video' as const, referenceVideoMediaIds: [id] }
  expect(await at.founder.quoteMediaGeneration({ ...own, request: referring })).toMatchObject({
    inputVideoDurationSeconds: 6,
    billableDurationSeconds: 16,
    // 16 seconds of 21,600 tokens, at 0.0214 dollars for a thousand.
    estimatedCostCents: 740,
  })
})
