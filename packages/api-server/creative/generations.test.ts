import type { MediaGenerationRequest } from '@quorvane/operating-contracts'
import { afterAll, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest'
import { startFal } from '../testing/fal-stand-in.ts'
import type { Fault } from '../testing/outside-service.ts'
import { connect, startTestServer, type TestServer, until } from '../testing/test-server.ts'

let fal: Awaited<ReturnType<typeof startFal>>
let server: TestServer
let founder: Awaited<ReturnType<TestServer['founder']>>

const request: MediaGenerationRequest = {
  title: 'Dawn at the harbour',
  prompt: 'Boats leave at dawn.',
  model: 'seedance-2.5',
  mode: 'text-to-video',
  durationSeconds: 10,
  resolution: '720p',
  aspectRatio: '9:16',
  generateAudio: true,
  referenceMediaIds: [],
}

beforeAll(async () => {
  fal = await startFal()
  server = await startTestServer({ fal: fal.settings })
  founder = await server.founder('ada@example.com')
  const { workspace, client } = founder
  await client.saveFalConnection.mutate({ workspaceId: workspace.id, key: fal.state.key })
})
beforeEach(() => {
  Object.assign(fal.state, { expired: false, jobs: [] })
  fal.faults.length = 0
})
afterAll(async () => {
  await server.close()
  await fal.close()
})

const inWorkspace = () => ({ workspaceSlug: founder.workspaceSlug })
async function generation(id: string) {
  const { generations } = await founder.client.listCreativeLibrary.query(inWorkspace())
  return generations.find(one => one.id === id)!
}
async function approved(changes: Partial<MediaGenerationRequest> = {}) {
  const { client } = founder
  const { id } = await client.proposeMediaGeneration.mutate({
    ...inWorkspace(),
    request: { ...request, ...changes },
  })
  const { state, actionHash } = await generation(id)
  expect(state).toBe('Pending')
  await client.decideAction.mutate({ actionId: id, decision: 'approve', expectedActionHash: actionHash })
  return id
}

describe('a paid video', () => {
  it('is asked for once, followed, and enters the library', async () => {
    const id = await approved()
    expect((await generation(id)).state).toBe('queued')
    fal.state.finish()
    await until(async () => (await generation(id)).state === 'succeeded', 'the film')
    expect(fal.state.jobs).toMatchObject([
      {
        endpoint: 'bytedance/seedance-2.5/text-to-video',
        input: { duration: '10', aspect_ratio: '9:16', generate_audio: true },
      },
    ])
    const { mediaId } = await generation(id)
    const film = await fetch(`${server.address}/media/${mediaId}`, {
      headers: { authorization: `Bearer ${founder.token}` },
    })
    expect(await film.text()).toBe('film')
    // Films lie where everybody may ask; the key stays out of that.
    expect(fal.requests.filter(({ path }) => path.startsWith('/files/'))).toMatchObject([
      { isAuthorized: false },
    ])
  })

  const REFUSED = { detail: [{ loc: ['body', 'prompt'], msg: 'The prompt names a person.', type: 'x' }] }
  it.each<[Pick<Fault, 'does' | 'body'>, string, string | null, number]>([
    [{ does: 'lost' }, 'uncertain', null, 1],
    [{ does: 'cut off' }, 'uncertain', null, 1],
    [{ does: 'page' }, 'uncertain', null, 0],
    [{ does: 503 }, 'uncertain', null, 0],
    [{ does: 422, body: REFUSED }, 'failed', 'fal refused: The prompt names a person.', 0],
  ])('is never asked for again after %j', async (fault, state, error, jobs) => {
    vi.spyOn(console, 'error').mockImplementation(() => {})
    fal.faults.push({ on: 'POST /bytedance', ...fault })
    const id = await approved()
    expect(await generation(id)).toMatchObject({ state, error })
    fal.faults.length = 0
    await founder.client.refreshMediaGeneration.mutate({ ...inWorkspace(), actionId: id })
    expect(fal.state.jobs).toHaveLength(jobs)
    expect((await generation(id)).state).toBe(state)
  })

  it('is fetched from no address that is not safe', async () => {
    const id = await approved()
    const elsewhere = await startFal()
    const url = `${elsewhere.settings.queue}/files/film`
    fal.state.finish({ status: 200, body: { video: { url } } })
    await until(async () => (await generation(id)).error !== null, 'the trouble')
    expect(elsewhere.requests).toEqual([])
    fal.state.finish()
    await until(async () => (await generation(id)).state === 'succeeded', 'the film')
    await elsewhere.close()
  })

  it('says why none was made although the job ended', async () => {
    const id = await approved()
    fal.state.finish({ status: 422, body: { detail: 'Content policy.' } })
    await until(async () => (await generation(id)).state === 'failed', 'the failure')
    expect((await generation(id)).error).toBe('fal refused: Content policy.')
  })

  it.each([401, 429, 503])('is still waited for when its result is answered with %i', async status => {
    const id = await approved()
    fal.state.finish({ status, body: { detail: 'Not now.' } })
    const looks = () => fal.requests.filter(({ path }) => path.endsWith(fal.state.jobs[0]!.id)).length
    await until(() => looks() > 1, 'a second look')
    expect((await generation(id)).state).not.toBe('failed')
    fal.state.finish()
    await until(async () => (await generation(id)).state === 'succeeded', 'the film')
  })

  it('that was given up is looked for again, not made again', async () => {
    const id = await approved()
    fal.state.expired = true
    fal.state.finish()
    await until(async () => (await generation(id)).state === 'failed', 'the failure')
    fal.state.expired = false
    await founder.client.refreshMediaGeneration.mutate({ ...inWorkspace(), actionId: id })
    expect((await generation(id)).state).toBe('succeeded')
    expect(fal.state.jobs).toHaveLength(1)
  })
})

describe('an estimate', () => {
  const quote = (changes: Partial<MediaGenerationRequest>) =>
    founder.client.quoteMediaGeneration
      .query({ ...inWorkspace(), request: { ...request, ...changes } })
      .catch((error: Error) => error.message)

  // 21,600 tokens a second at 720p and 10,300 at 480p, at 0.0214 and 0.0112 dollars for a thousand.
  it.each([
    [{}, 463],
    [{ durationSeconds: 4, resolution: '480p' }, 89],
    [{ model: 'seedance-2.0-fast' }, 242],
  ])('of %j is rounded up to %i cents', async (changes, estimatedCostCents) => {
    expect(await quote(changes)).toMatchObject({ estimatedCostCents, pricedAt: expect.any(String) })
  })

  it.each([
    [{ title: ' ' }, 'Add a title and a prompt.'],
    [{ durationSeconds: 31 }, 'Choose a duration from 4 to 30 seconds.'],
    [{ model: 'seedance-2.0-fast', durationSeconds: 16 }, 'Choose a duration from 4 to 15 seconds.'],
    [{ mode: 'image-to-video' as const }, 'Choose one starting image.'],
    [{ mode: 'reference-to-video' as const }, 'Choose at least one image or video reference.'],
    [{ model: 'sora' }, 'Choose a video model from the list.'],
  ])('of %j is refused', async (changes, sentence) => {
    expect(await quote(changes)).toBe(sentence)
  })
})

it('pays for nothing beyond the founder’s limits', async () => {
  const { client } = founder
  const policy = await client.getCreativePolicy.query(inWorkspace())
  const save = (changes: Partial<typeof policy>) =>
    client.getCreativePolicy.query(inWorkspace()).then(now =>
      client.setCreativePolicy.mutate({
        ...inWorkspace(),
        expectedRevision: now.revision,
        policy: { ...now, ...changes },
      }),
    )
  await save({ paused: true })
  await expect(approved()).rejects.toThrow('New creative spending is paused in Settings.')
  await save({ paused: false, dailyLimitCents: 100 })
  await expect(approved()).rejects.toThrow(/only \$0\.00 of today’s limit/)
  expect(fal.state.jobs).toEqual([])
  await save({ dailyLimitCents: null })
})

it('goes on after the server was killed: nothing is lost, and nothing paid twice', async () => {
  const id = await approved()
  const { folder, codes } = server
  // As a crash leaves it: fal took the request on, but the execution was never settled.
  server.server.services.store.write(() => {
    server.server.services.store.run(`UPDATE executions SET state = 'running' WHERE action_id = ?`, id)
  })
  await server.server.close()
  server = await startTestServer({
    fal: fal.settings,
    folder,
    mailer: (email, code) => void codes.set(email, code),
  })
  founder = {
    ...founder,
    client: connect(server.address, founder.token),
  }
  fal.state.finish()
  await until(async () => (await generation(id)).state === 'succeeded', 'the film')
  expect(fal.state.jobs).toHaveLength(1)
  // Its own records know that fal took it on, so nobody has to look there.
  const { state } = server.server.services.store.get<{ state: string }>(
    'SELECT state FROM executions WHERE action_id = ?',
    id,
  )!
  expect(state).toBe('succeeded')
})
