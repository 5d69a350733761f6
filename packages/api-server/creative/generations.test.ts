import { rm } from 'node:fs/promises'
import { join } from 'node:path'
import type { MediaGenerationRequest } from '@quorvane/operating-contracts'
import Database from 'better-sqlite3'
import { afterAll, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest'
import { measureFilms, uploadFolder } from '../media/uploads.ts'
import { keepSampleFile } from '../sample/keep-media.ts'
import { startFal } from '../testing/fal-stand-in.ts'
import { greyPicture } from '../testing/grey-picture.ts'
import type { Fault } from '../testing/outside-service.ts'
import { recordedFilm } from '../testing/recorded-film.ts'
import { paidVideo } from '../testing/requests/films.ts'
import { connect, startTestServer, type TestServer, until } from '../testing/test-server.ts'
import { findAssets } from './find-assets.ts'

/**
 * All three are filled in `beforeAll`. The last test replaces `server` and `founder`, so helpers
 * must read them when they are called and not keep a copy.
 */
let fal: Awaited<ReturnType<typeof startFal>>
let server: TestServer
let founder: Awaited<ReturnType<TestServer['founder']>>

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
const own = () => ({ workspaceId: founder.workspace.id })
async function generation(id: string) {
  const { generations } = await founder.client.listCreativeLibrary.query(inWorkspace())
  return generations.find(one => one.id === id)!
}
async function news() {
  const { items } = await founder.client.listNotifications.query({ workspaceId: founder.workspace.id })
  return items.find(({ kind }) => kind.startsWith('media_'))
}
/**
 * Proposes and approves in one go, with the hash that the library lists, as the founder's screen
 * would have it. Tests read the outcome right after this, so they count on the decision having
 * been carried out by the time `mutate` resolves.
 */
async function approved(changes: Partial<MediaGenerationRequest> = {}) {
  const { client } = founder
  const { id } = await client.proposeMediaGeneration.mutate({
    ...inWorkspace(),
    request: { ...paidVideo, ...changes },
  })
  const { state, actionHash } = await generation(id)
  expect(state).toBe('Pending')
  await client.decideAction.mutate({ actionId: id, decision: 'approve', expectedActionHash: actionHash })
  return id
}

describe('a paid video', () => {
  it('is asked for once, followed, and enters the library and the initiative that it is for', async () => {
    const { sessionId: missionId } = await founder.client.startMission.mutate({
      ...inWorkspace(),
      objective: 'Open the season',
    })
    const id = await approved({ missionId, campaignLabel: 'Spring' })
    expect((await generation(id)).state).toBe('queued')
    fal.state.finish()
    await until(async () => (await generation(id)).state === 'succeeded', 'the film')
    // An array in `toMatchObject` must also agree in length, so this proves that exactly one job
    // was asked for.
    expect(fal.state.jobs).toMatchObject([
      {
        endpoint: 'bytedance/seedance-2.5/text-to-video',
        input: { duration: '10', aspect_ratio: '9:16', generate_audio: true },
      },
    ])
    const { mediaId } = await generation(id)
    const { links } = await founder.client.getMission.query({ sessionId: missionId })
    expect(links).toMatchObject([{ kind: 'media', ref: mediaId }])
    expect(await news()).toMatchObject({ kind: 'media_finished', route: `/assets?generation=${id}` })
    const { store } = server.server.services
    // The label was given as “Spring” and is searched as “spring”: the search folds case, and
    // looks in the tag as well as in the title.
    expect(findAssets(store, founder.workspace.id, { words: ['spring'], limit: 9 })).toMatchObject([
      { mediaId, tag: 'Spring' },
    ])
    const film = await fetch(`${server.address}/media/${mediaId}`, {
      headers: { authorization: `Bearer ${founder.token}` },
    })
    expect(Buffer.from(await film.arrayBuffer())).toEqual(fal.state.film)
    // Films lie where everybody may ask; the key stays out of that.
    expect(fal.requests.filter(({ path }) => path.startsWith('/files/'))).toMatchObject([
      { isAuthorized: false },
    ])
  })

  // The body of a refusal with a list of details; only its `msg` is expected to reach the founder,
  // after “fal refused: ”.
  const REFUSED = { detail: [{ loc: ['body', 'prompt'], msg: 'The prompt names a person.', type: 'x' }] }
  it.each<[Pick<Fault, 'does' | 'body'>, string, string | null, number]>([
    [{ does: 'lost' }, 'uncertain', null, 1],
    [{ does: 'cut off' }, 'uncertain', null, 1],
    [{ does: 'page' }, 'uncertain', null, 0],
    [{ does: 503 }, 'uncertain', null, 0],
    [{ does: 422, body: REFUSED }, 'failed', 'fal refused: The prompt names a person.', 0],
    [{ does: 401, body: { detail: null } }, 'failed', 'fal does not accept this key.', 0],
  ])('is never asked for again after %j', async (fault, state, error, jobs) => {
    vi.spyOn(console, 'error').mockImplementation(() => {})
    fal.faults.push({ on: 'POST /bytedance', ...fault })
    const id = await approved()
    expect(await generation(id)).toMatchObject({ state, error })
    // With the fault gone, a second request would get through and raise the job count. The refresh
    // sends none: the row has no job fields, so `lookAt` returns before it asks fal.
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
    // The error alone could come from a failed download; the empty request list proves that the
    // other address was never contacted.
    expect(elsewhere.requests).toEqual([])
    fal.state.finish()
    await until(async () => (await generation(id)).state === 'succeeded', 'the film')
    await elsewhere.close()
  })

  it('says why none was made although the job ended', async () => {
    const id = await approved()
    // The job itself ends, but its result is a 422. That is a final word, unlike the 401, 429 and
    // 503 of the next test, so the film fails instead of being waited for.
    fal.state.finish({ status: 422, body: { detail: 'Content policy.' } })
    await until(async () => (await generation(id)).state === 'failed', 'the failure')
    expect((await generation(id)).error).toBe('fal refused: Content policy.')
    expect(await news()).toMatchObject({ kind: 'media_failed', body: 'fal refused: Content policy.' })
  })

  it.each([401, 429, 503])('is still waited for when its result is answered with %i', async status => {
    const id = await approved()
    fal.state.finish({ status, body: { detail: 'Not now.' } })
    // Counts the requests whose path ends in the id of the job. More than one means that the
    // answer didn't stop the follower from asking again.
    const looks = () => fal.requests.filter(({ path }) => path.endsWith(fal.state.jobs[0]!.id)).length
    await until(() => looks() > 1, 'a second look')
    expect((await generation(id)).state).not.toBe('failed')
    fal.state.finish()
    await until(async () => (await generation(id)).state === 'succeeded', 'the film')
  })

  const RESULT = 'GET /bytedance/seedance-2.5/requests'
  it.each<[string, Fault]>([
    ['its state is told by a page', { on: RESULT, does: 'page' }],
    ['the word of it breaks off', { on: RESULT, does: 'cut off' }],
    ['a page lies in the place of its film', { on: 'GET /files', does: 'page' }],
    ['its film breaks off', { on: 'GET /files', does: 'cut off' }],
  ])('is still waited for when %s', async (_what, fault) => {
    const id = await approved()
    fal.faults.push(fault)
    fal.state.finish()
    // Only requests from here on count, so looks taken before the film was finished don't pass for
    // retries.
    const before = fal.requests.length
    // Turns the fault's target into a path: `GET /files` becomes `/files`, and requests are then
    // counted by that prefix.
    const { pathname } = new URL(fault.on.replace('GET ', ''), fal.settings.queue)
    await until(
      () => fal.requests.slice(before).filter(({ path }) => path.startsWith(pathname)).length > 2,
      'another look',
    )
    // Both can be right. A look that breaks off before the result is known leaves the row
    // `queued`; a film that can't be downloaded or isn't one leaves it `saving`.
    expect(['queued', 'saving']).toContain((await generation(id)).state)
    fal.faults.length = 0
    await until(async () => (await generation(id)).state === 'succeeded', 'the film')
    expect(fal.state.jobs).toHaveLength(1)
  })

  it.each([
    ['fal is disconnected', /not connected/, () => founder.client.removeFalConnection.mutate(own())],
    ['its key is refused', /does not accept this key/, () => (fal.state.key = 'key:another')],
  ])('waits with its reason in sight when %s, and comes once fal is open again', async (_what, why, shut) => {
    // Two films wait at once, to show that each gets a trouble of its own while the founder is
    // told only once.
    const ids = [await approved({ title: 'Pier' }), await approved({ title: 'Boats' })]
    const troubles = async () =>
      (await founder.client.listTroubles.query(inWorkspace())).filter(({ id }) => id.startsWith('film-'))
    // Read notifications are left out, so this list also becomes empty when the notice has been
    // marked as read.
    const told = async () =>
      (await founder.client.listNotifications.query({ workspaceId: founder.workspace.id })).items.filter(
        ({ title, readAt }) => title.startsWith('Waits at fal') && !readAt,
      )
    await shut()
    await until(async () => (await troubles()).length === 2, 'the trouble')
    expect(await troubles()).toMatchObject(
      ids.map(id => ({ id: `film-${id}`, detail: expect.stringMatching(why) })),
    )
    // The reason is kept with the generation too, not just in the list of troubles.
    expect((await generation(ids[0]!)).error).toMatch(why)
    expect(await told()).toHaveLength(1)
    fal.state.finish()
    await founder.client.saveFalConnection.mutate({ ...own(), key: fal.state.key })
    for (const id of ids) await until(async () => (await generation(id)).state === 'succeeded', 'the film')
    expect([await troubles(), await told()]).toEqual([[], []])
  })

  it('fails, and costs nothing, when its reference can’t be read', async () => {
    const { store } = server.server.services
    const { key, mimeType } = await keepSampleFile(store, founder.workspace.id, await greyPicture())
    const picture = { title: 'Pier', storageKey: key, mimeType }
    const { id } = await founder.client.registerCreativeReference.mutate({ ...inWorkspace(), ...picture })
    // The upload stays registered and only its file vanishes, so the request can still be proposed
    // and approved, and fails when the file is to be lent.
    await rm(join(uploadFolder(store, founder.workspace.id), key))
    const failed = await approved({ mode: 'image-to-video', referenceMediaIds: [id] })
    // `Failed` with a capital is the status of the action: lending comes before the row is
    // written, so there is no progress to show. Nothing is in doubt either, hence no unconfirmed
    // execution.
    expect(await generation(failed)).toMatchObject({ state: 'Failed', unconfirmedExecutionId: null })
    expect(fal.state.jobs).toEqual([])
  })

  it('keeps what fal says of it until there is room on the disk', async () => {
    const { store } = server.server.services
    // The original is taken before the spy replaces it; calling `store.run` inside the mock would
    // call the mock itself without end.
    const { run } = store
    vi.spyOn(console, 'error').mockImplementation(() => {})
    let tries = 0
    vi.spyOn(store, 'run').mockImplementation((sql, ...values) => {
      // Hits only the statement that stores the job's addresses. `++tries` makes the first and
      // second attempt fail and lets the third through, so `writeOnceThereIsRoom` has to wait
      // twice.
      if (sql.includes('status_url = ?') && ++tries < 3)
        throw new Database.SqliteError('database or disk is full', 'SQLITE_FULL')
      return run.call(store, sql, ...values)
    })
    const id = await approved()
    fal.state.finish()
    await until(async () => (await generation(id)).state === 'succeeded', 'the film')
    // Waiting for room repeats the write and not the request to fal.
    expect(fal.state.jobs).toHaveLength(1)
    vi.restoreAllMocks()
  })

  // Gives the founder's answer on an execution in doubt: `applied` true says that fal did make the
  // video, false that it didn't.
  const settle = (executionId: string | null, applied: boolean) =>
    founder.client.resolveWorkspaceOperation.mutate({
      workspaceId: founder.workspace.id,
      executionId: executionId!,
      applied,
    })

  it.each([
    ['fal doesn’t know it', () => fal.state.jobs.splice(0)],
    ['its film is gone', () => (fal.state.expired = true)],
  ])('is neither failed nor made when %s, and goes on when it is there again', async (_what, lose) => {
    const id = await approved()
    const jobs = [...fal.state.jobs]
    fal.state.finish()
    lose()
    await until(async () => (await generation(id)).state === 'uncertain', 'the question')
    // The execution had already succeeded when fal took the job on; losing the film puts it in
    // doubt again, so the founder can settle it.
    expect(await generation(id)).toMatchObject({ unconfirmedExecutionId: expect.any(String) })
    Object.assign(fal.state, { jobs, expired: false })
    // Nobody asks for a refresh here. An `uncertain` film with a request id is still looked for,
    // but twenty times less often than one under way, so this wait is longer.
    await until(async () => (await generation(id)).state === 'succeeded', 'the film')
    expect(await generation(id)).toMatchObject({ unconfirmedExecutionId: null, error: null })
  })

  // With true the row gets the hint to fetch the video at fal by hand. With false it has no error
  // of its own, and the text comes from the result summary of the action.
  it.each([
    [true, 'succeeded', /add it under References/],
    [false, 'failed', /not applied/],
  ])('whose answer got lost is settled by the founder’s word: %s', async (applied, state, error) => {
    vi.spyOn(console, 'error').mockImplementation(() => {})
    // `times: 1` limits the fault to one request. The job exists at fal, yet its id never arrived,
    // so no later look can clear this up.
    fal.faults.push({ on: 'POST /bytedance', does: 'lost', times: 1 })
    const { unconfirmedExecutionId } = await generation(await approved())
    const { generations } = await founder.client.listCreativeLibrary.query(inWorkspace())
    const news = await founder.client.listNotifications.query({ workspaceId: founder.workspace.id })
    // The library lists the newest first, so index 0 is the video that was just approved.
    expect(JSON.stringify(news)).toContain(`/assets?generation=${generations[0]!.id}`)
    await settle(unconfirmedExecutionId, applied)
    expect(await generation(generations[0]!.id)).toMatchObject({
      state,
      error: expect.stringMatching(error),
      unconfirmedExecutionId: null,
    })
  })
})

describe('an estimate', () => {
  it('counts a film that a browser recorded with its whole length', async () => {
    const { store } = server.server.services
    const { key, mimeType } = await keepSampleFile(store, founder.workspace.id, recordedFilm)
    const { id } = await founder.client.registerCreativeReference.mutate({
      ...inWorkspace(),
      title: 'Cut',
      storageKey: key,
      mimeType,
    })
    // `quote` is declared further down; that works because this runs only once the tests do.
    const clip = () => quote({ mode: 'reference-to-video', referenceVideoMediaIds: [id] })
    expect(await clip()).toMatchObject({ inputVideoDurationSeconds: expect.closeTo(4.5, 1) })
    // Clears the length of every upload, as if none had been measured. The estimate must then
    // refuse rather than count the clip as zero seconds, and `measureFilms` fills the length in
    // again.
    store.write(() => store.run('UPDATE uploads SET seconds = NULL'))
    expect(await clip()).toMatch(/length of “Cut” is not known/)
    await measureFilms(store)
    expect(await clip()).toMatchObject({ inputVideoDurationSeconds: expect.closeTo(4.5, 1) })
  })

  // A refusal comes back as its message instead of being thrown, so the same helper serves the
  // tests that expect a price and those that expect a sentence.
  const quote = (changes: Partial<MediaGenerationRequest>) =>
    founder.client.quoteMediaGeneration
      .query({ ...inWorkspace(), request: { ...paidVideo, ...changes } })
      .catch((error: Error) => error.message)

  // 21,600 tokens a second at 720p and 10,300 at 480p, at 0.0214 and 0.0112 dollars for a thousand.
  it.each([
    [{}, 463],
    [{ durationSeconds: 4, resolution: '480p' }, 89],
    [{ model: 'seedance-2.0-fast' }, 242],
  ])('of %j is rounded up to %i cents', async (changes, estimatedCostCents) => {
    // Ten seconds at 720p are 216,000 tokens, at 0.0214 for a thousand 4.6224 dollars, so 463
    // cents. Four seconds at 480p are 41,200 tokens and 0.88168 dollars, so 89. The fast model
    // takes 216,000 at 0.0112, which is 2.4192 dollars, so 242.
    expect(await quote(changes)).toMatchObject({ estimatedCostCents, pricedAt: expect.any(String) })
  })

  // The longest duration depends on the model: 31 is past the 30 seconds of the usual one, while
  // 16 is already too long for the fast one, which ends at 15.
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
  // Serves only as the type of the changes; `save` reads the policy afresh each time, because
  // every change must name the current revision.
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
  // Nothing is left because videos approved earlier in this run have already used up more than 100
  // cents. Run alone, this test would meet another amount.
  await expect(approved()).rejects.toThrow(/only \$0\.00 of today’s limit/)
  expect(fal.state.jobs).toEqual([])
  // Takes the limit away again, since the next test has to get a video approved in the same
  // workspace.
  await save({ dailyLimitCents: null })
})

it('goes on after the server was killed: nothing is lost, and nothing paid twice', async () => {
  const id = await approved()
  // Kept from the old server, so the new one opens the same data and fills the same map of codes.
  const { folder, codes } = server
  // As a crash leaves it: fal took the request on, but the execution was never settled.
  server.server.services.store.write(() => {
    server.server.services.store.run(`UPDATE executions SET state = 'running' WHERE action_id = ?`, id)
  })
  // Closes just the server inside the test harness; the folder has to outlast it for the second
  // start.
  await server.server.close()
  server = await startTestServer({
    fal: fal.settings,
    folder,
    mailer: (email, code) => void codes.set(email, code),
  })
  // The token stays valid across the restart, but the client must be connected to the new address.
  // The helpers above pick this founder up by themselves.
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
  // The row still has its three job fields, so `known` answers with `TAKEN_ON` and the interrupted
  // execution ends as succeeded without a question to the founder.
  expect(state).toBe('succeeded')
})
