import { newVideoScene, type VideoDocument } from '@quorvane/operating-contracts'
import type { TRPCError } from '@trpc/server'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { type Caller, caller } from '../testing/fill-workspace.ts'
import { paidVideo } from '../testing/requests/films.ts'
import { startTestServer, type TestServer } from '../testing/test-server.ts'

let server: TestServer
let founder: Caller
let workspaceSlug: string
beforeAll(async () => {
  server = await startTestServer()
  founder = caller(server.server.services, 'ada@example.com')
  workspaceSlug = (await founder.createWorkspace({ name: 'Harbour', timezone: 'UTC' })).slug
})
afterAll(() => server.close())

async function created() {
  const { id: projectId } = await founder.createVideoProject({
    workspaceSlug,
    title: ' Opening ',
    aspectRatio: '9:16',
  })
  const { document } = await founder.getVideoProject({ workspaceSlug, projectId })
  const save = (expectedRevision: number, fields: Partial<VideoDocument>) =>
    founder
      .saveVideoProject({ workspaceSlug, projectId, expectedRevision, document: { ...document, ...fields } })
      .catch((error: TRPCError) => error.message)
  return { projectId, document, save }
}

it('keeps a storyboard whole, with half-typed figures and fields of later versions', async () => {
  const { projectId, save } = await created()
  const scene = { ...newVideoScene('a', 1), volume: 1.5, durationSeconds: 0, mood: 'calm' }
  expect(await save(1, { scenes: [scene], season: 'spring' })).toMatchObject({ document: { revision: 2 } })
  const { document } = await founder.getVideoProject({ workspaceSlug, projectId })
  expect(document).toMatchObject({ title: 'Opening', revision: 2, scenes: [scene], season: 'spring' })
  const [summary] = await founder.listVideoProjects({ workspaceSlug })
  expect(summary).toMatchObject({ id: projectId, title: 'Opening', sceneCount: 1, aspectRatio: '9:16' })
})

it('asks for no yes any more to a paid take whose scene is gone', async () => {
  const { projectId: studioProjectId, save } = await created()
  const scenes = [newVideoScene('a', 1), newVideoScene('b', 2)]
  await save(1, { scenes })
  for (const { id } of scenes) {
    const request = { ...paidVideo, title: id, studioProjectId, studioSceneId: id }
    await founder.proposeMediaGeneration({ workspaceSlug, request })
  }
  await save(2, { scenes: scenes.slice(1) })
  const { generations } = await founder.getVideoProject({ workspaceSlug, projectId: studioProjectId })
  expect(generations.map(({ request, state }) => [request.title, state])).toEqual([
    ['b', 'Pending'],
    ['a', 'Superseded'],
  ])
})

it('writes nothing of a save that is stale, ambiguous or names files from elsewhere', async () => {
  const { projectId, save } = await created()
  await save(1, { title: 'Second' })
  const scene = newVideoScene('a', 1)
  expect(await save(1, { title: 'Late' })).toMatch(/^This changed since/)
  expect(await save(2, { scenes: [scene, scene] })).toContain('Every scene must have a unique identity.')
  expect(await save(2, { soundtrackMediaId: 'unknown' })).toBe('This file was not found.')
  expect(await save(2, { scenes: [{ ...scene, mediaIds: ['unknown'] }] })).toBe('This file was not found.')
  const { document } = await founder.getVideoProject({ workspaceSlug, projectId })
  expect(document).toMatchObject({ title: 'Second', revision: 2, scenes: [] })
})
