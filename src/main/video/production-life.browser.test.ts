// A production from its brief to its final cut: the real Claude Code, whose model alone is played, on a device that
// renders in a real Chromium. Only fal is a stand-in.
import path from 'node:path'
import { openTestApplication, type TestApplication } from '@quorvane/desktop-platform/testing'
import type { FilmStudio } from '@quorvane/native-runtime'
import type { CreativeBrief } from '@quorvane/operating-contracts'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { harbourMedia } from '../../../packages/api-server/sample/harbour-clips.ts'
import { keepSampleFile } from '../../../packages/api-server/sample/keep-media.ts'
import { startFal } from '../../../packages/api-server/testing/fal-stand-in.ts'
import {
  eventually,
  type FounderWithAgents,
  founderWithAgents,
} from '../../../packages/native-runtime/testing/founder-with-agents.ts'
import type { Step } from '../../../packages/native-runtime/testing/script.ts'
import { FILM_PATIENCE_MS, measureFilm } from '../testing/measure-film.ts'
import { createFilmStudio } from './film-studio.ts'

vi.setConfig({ testTimeout: 180_000 + FILM_PATIENCE_MS, hookTimeout: 60_000 })

let application: TestApplication
let films: FilmStudio
let fal: Awaited<ReturnType<typeof startFal>>
let at: FounderWithAgents
beforeAll(async () => {
  const none = () => new Response(null, { status: 404 })
  application = await openTestApplication({ app: none, studio: none })
  films = createFilmStudio(application.platform.offscreen, path.resolve('dist/pages/video.js'))
  const [clip] = await harbourMedia()
  fal = await startFal({ film: clip!.bytes })
  at = await founderWithAgents({
    server: { fal: fal.settings },
    device: { films, capabilities: ['video'] },
  })
})
afterAll(async () => {
  await at?.close()
  await fal?.close()
  await application?.close()
})

const brief: CreativeBrief = {
  version: 1,
  revision: 0,
  title: 'The season opens',
  audience: 'Harbour masters',
  message: 'Berths fill themselves.',
  callToAction: '',
  topic: '',
  durationSeconds: 4,
  criteria: [{ id: 'seen', description: 'A boat is shown.', blocking: true, evidenceKind: 'visual' }],
  referenceMediaIds: [],
  referenceHashes: {},
  formatVersionId: null,
  companySourceVersionIds: [],
  candidateProjectIds: [],
}
const findings = [{ criterionId: 'seen', verdict: 'pass', note: 'It leaves the pier.' }]

it('goes from a brief to a final cut that costs what its takes cost', async () => {
  const { client, workspace, workspaceSlug, token } = at.founder
  const { model } = at.agents
  await client.saveFalConnection.mutate({ workspaceId: workspace.id, key: fal.state.key })
  const { runId } = await client.createCreativeRun.mutate({
    workspaceSlug,
    brief,
    requestKey: crypto.randomUUID(),
  })
  const chord = (await harbourMedia()).at(-1)!
  const { key: storageKey } = await keepSampleFile(at.server.server.services.store, workspace.id, chord.bytes)
  const music = { workspaceSlug, title: chord.title, storageKey, mimeType: '' }
  const { id: soundtrackMediaId } = await client.uploadMedia.mutate(music)
  const run = async () => (await client.getCreativeRun.query({ workspaceSlug, runId }))!
  const projectId = async () => (await run()).candidates[0]!.id
  const scenes = async () => (await run()).candidates[0]!.document.scenes
  const ask =
    (index: number): Step =>
    async () => ({
      host: 'generate_take',
      input: {
        projectId: await projectId(),
        sceneId: (await scenes())[index]!.id,
        prompt: 'A boat leaves.',
        durationSeconds: 4,
      },
    })
  const scene = (title: string, caption: string) => ({ title, caption, prompt: title, durationSeconds: 4 })
  model.on(
    'Start with this brief',
    {
      host: 'save_candidate',
      input: {
        title: 'Dawn',
        script: 'Off they go.',
        soundtrackMediaId,
        scenes: [scene('Pier', 'Off they go.'), scene('Sea', '')],
      },
    },
    ask(0),
    ask(1),
    { say: 'Two takes wait for your yes.' },
  )
  await client.resumeCreativeRun.mutate({ workspaceSlug, runId, expectedRevision: 0 })
  const waiting = await eventually(async () => {
    const now = await run()
    expect(now).toMatchObject({ state: 'awaiting_approval', pendingActions: [{}, {}] })
    return now
  })

  const takes = async () =>
    (await client.getVideoProject.query({ workspaceSlug, projectId: await projectId() })).generations
  const look =
    (mediaId: () => Promise<string | null>): Step =>
    async () => ({
      host: 'look_at_video',
      input: { mediaId: await mediaId(), atSeconds: [0.5, 1.5] },
    })
  const review =
    (stage: string): Step =>
    async () => ({
      host: 'review_video',
      input: { projectId: await projectId(), stage, findings },
    })
  model.on('is in the library as', { say: 'I wait for the other take.' })
  for (const { id, hash } of waiting.pendingActions)
    await client.decideAction.mutate({ actionId: id, decision: 'approve', expectedActionHash: hash })
  fal.state.finish()
  await eventually(async () => {
    expect((await takes()).map(take => take.state)).toEqual(['succeeded', 'succeeded'])
    expect((await run()).state).toBe('needs_attention')
  })

  model.on(
    'Go on from where',
    async () => {
      const made = await takes()
      const chosen = (await scenes()).map(({ id, title, prompt }) => ({
        id,
        title,
        prompt,
        durationSeconds: 4,
        trimEndSeconds: 2,
        selectedMediaId: made.find(({ request }) => request.studioSceneId === id)!.mediaId,
      }))
      return {
        host: 'save_candidate',
        input: { projectId: await projectId(), title: 'Dawn', script: 'Off they go.', scenes: chosen },
      }
    },
    look(async () => (await scenes())[0]!.selectedMediaId),
    review('footage'),
    async () => ({ host: 'render_cut', input: { projectId: await projectId() } }),
    { say: 'The cut is being rendered.' },
  )
  model.on(
    'Cut rendered',
    look(async () => (await run()).renders[0]!.mediaId),
    review('final'),
    {
      say: 'The film is ready.',
    },
  )
  await client.resumeCreativeRun.mutate({
    workspaceSlug,
    runId,
    expectedRevision: (await run()).revision,
  })
  const cut = await vi.waitUntil(
    async () => (await run()).renders.find(({ status }) => status === 'ready' || status === 'failed'),
    { timeout: FILM_PATIENCE_MS, interval: 50 },
  )
  expect(cut.error).toBeNull()
  const ready = await eventually(async () => {
    const now = await run()
    expect(now.state).toBe('ready')
    return now
  })

  // The model saw pictures, not words about them.
  expect(model.heard.some(({ body }) => body.includes('"image/jpeg"'))).toBe(true)
  expect(ready).toMatchObject({
    selectedRenderId: cut.id,
    findings: [
      { inspectionReceiptIds: [expect.any(String)] },
      { inspectionReceiptIds: [expect.any(String)] },
    ],
  })
  const cost = waiting.pendingActions.reduce((all, { quote }) => all + quote.estimatedCostCents, 0)
  expect(ready.costs).toEqual({ accountedCents: cost, reservedCents: cost, actualCents: null })
  expect(fal.state.jobs).toHaveLength(2)

  const headers = { authorization: `Bearer ${token}` }
  const film = await (await fetch(`${at.server.address}/media/${cut.mediaId}`, { headers })).blob()
  const measured = await measureFilm(application.platform.offscreen, films, film, [1, 3])
  expect(Math.abs(measured.seconds - 4)).toBeLessThan(1 / 3)
  expect(measured.loudness).toBeGreaterThan(0.01)
  expect(measured.pictures).toMatchObject([{ hasCaption: true }, { hasCaption: false }])
  for (const { contrast } of measured.pictures) expect(contrast).toBeGreaterThan(10)
})
