// kill -9 of the server at each step of a paid video: nothing is asked for twice, and what fal tells of is not lost.
import type { MediaGenerationRequest } from '@quorvane/operating-contracts'
import { afterEach, beforeAll, beforeEach, expect, it } from 'vitest'
import { startFal } from '../testing/fal-stand-in.ts'
import { type KillableServer, killableServer } from '../testing/killable-server.ts'
import { until } from '../testing/test-server.ts'

let program: Awaited<ReturnType<typeof killableServer>>
let fal: Awaited<ReturnType<typeof startFal>>
let server: KillableServer

const REQUEST: MediaGenerationRequest = {
  title: 'Dawn',
  prompt: 'Boats leave.',
  model: 'seedance-2.5',
  mode: 'image-to-video',
  durationSeconds: 5,
  resolution: '720p',
  aspectRatio: '9:16',
  generateAudio: true,
  referenceMediaIds: [],
}

beforeAll(async () => {
  program = await killableServer('killed-generation')
})
beforeEach(async () => {
  fal = await startFal()
  server = await program({ fal: fal.settings.queue })
})
afterEach(async () => {
  await server.close()
  await fal.close()
})

it.each([
  ['is lent the reference', /initiate$/, 0, 'Failed'],
  ['takes the request on', /image-to-video$/, 1, 'uncertain'],
  ['is asked how far it is', /status$/, 1, 'succeeded'],
  ['hands out the result', /requests\/[^/]+$/, 1, 'succeeded'],
  ['hands out the film', /^GET \/files/, 1, 'succeeded'],
])('when it ends while fal %s', async (_when, step, jobs, state) => {
  let client = await server.start()
  const workspace = await client.createWorkspace.mutate({ name: 'Harbour', timezone: 'UTC' })
  const own = { workspaceSlug: workspace.slug }
  await client.saveFalConnection.mutate({ workspaceId: workspace.id, key: fal.state.key })
  const still = await server.picture(client, workspace.slug)
  const { id } = await client.proposeMediaGeneration.mutate({
    ...own,
    request: { ...REQUEST, referenceMediaIds: [still] },
  })
  const generation = async () =>
    (await client.listCreativeLibrary.query(own)).generations.find(one => one.id === id)!
  const { actionHash } = await generation()
  const killed = new Promise<void>(done => {
    fal.ears.hear = async asked => {
      fal.state.finish()
      if (!step.test(asked)) return
      fal.ears.hear = async () => {}
      await server.kill()
      done()
    }
  })
  const decision = { actionId: id, decision: 'approve' as const, expectedActionHash: actionHash }
  await client.decideAction.mutate(decision).catch(() => {})
  await killed

  client = await server.start()
  await until(async () => (await generation()).state === state, `the state “${state}”`)
  expect(fal.state.jobs).toHaveLength(jobs)
})
