// kill -9 of the server at each step of a paid video: nothing is asked for twice, and what fal tells of is not lost.
import { type ChildProcess, spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import type { MediaGenerationRequest } from '@quorvane/operating-contracts'
import sharp from 'sharp'
import { afterEach, beforeAll, beforeEach, expect, it } from 'vitest'
// @ts-expect-error: the build scripts are plain JavaScript.
import { bundleForNode } from '../../../scripts/bundle.mjs'
import { startFal } from '../testing/fal-stand-in.ts'
import { connect, until } from '../testing/test-server.ts'

const bundle = path.join(import.meta.dirname, '../../../.cache/killed-generation-test')
let fal: Awaited<ReturnType<typeof startFal>>
let folder: string
let server: ChildProcess
let place: { address: string; token: string }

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

beforeAll(() =>
  bundleForNode({ entries: { server: 'packages/api-server/testing/server-with-fal.ts' }, outdir: bundle }),
)
beforeEach(async () => {
  fal = await startFal()
  folder = await mkdtemp(path.join(tmpdir(), 'quorvane-killed-'))
})
afterEach(async () => {
  await kill()
  await fal.close()
  await rm(folder, { recursive: true, force: true })
})

async function start() {
  server = spawn(process.execPath, [path.join(bundle, 'server.js'), folder, fal.settings.queue], {
    stdio: ['ignore', 'pipe', 'ignore'],
  })
  let said = ''
  for await (const piece of server.stdout!) {
    said += piece
    const [, address, token] = /ready (\S+) (\S+)\n/.exec(said) ?? []
    if (!address || !token) continue
    place = { address, token }
    return connect(address, token)
  }
  throw new Error('The server ended before it was ready.')
}

async function upload(workspaceSlug: string): Promise<string> {
  const form = new FormData()
  form.set('workspaceSlug', workspaceSlug)
  form.set('kind', 'media')
  const grey = { width: 64, height: 64, channels: 3 as const, background: '#777' }
  form.set('file', new Blob([new Uint8Array(await sharp({ create: grey }).png().toBuffer())]), 'pier.png')
  const headers = { authorization: `Bearer ${place.token}` }
  const answer = await fetch(`${place.address}/upload`, { method: 'POST', headers, body: form })
  return ((await answer.json()) as { key: string }).key
}

async function kill() {
  if (server.exitCode !== null || server.signalCode !== null) return
  const ended = once(server, 'exit')
  server.kill('SIGKILL')
  await ended
}

it.each([
  ['is lent the reference', /initiate$/, 0, 'uncertain'],
  ['takes the request on', /image-to-video$/, 1, 'uncertain'],
  ['is asked how far it is', /status$/, 1, 'succeeded'],
  ['hands out the result', /requests\/[^/]+$/, 1, 'succeeded'],
  ['hands out the film', /^GET \/files/, 1, 'succeeded'],
])('when it ends while fal %s', async (_when, step, jobs, state) => {
  let client = await start()
  const workspace = await client.createWorkspace.mutate({ name: 'Harbour', timezone: 'UTC' })
  const own = { workspaceSlug: workspace.slug }
  await client.saveFalConnection.mutate({ workspaceId: workspace.id, key: fal.state.key })
  const storageKey = await upload(workspace.slug)
  const still = await client.uploadMedia.mutate({ ...own, title: 'Pier', storageKey, mimeType: '' })
  const { id } = await client.proposeMediaGeneration.mutate({
    ...own,
    request: { ...REQUEST, referenceMediaIds: [still.id] },
  })
  const generation = async () =>
    (await client.listCreativeLibrary.query(own)).generations.find(one => one.id === id)!
  const { actionHash } = await generation()
  const killed = new Promise<void>(done => {
    fal.state.hear = async asked => {
      fal.state.finish()
      if (!step.test(asked)) return
      fal.state.hear = async () => {}
      await kill()
      done()
    }
  })
  const decision = { actionId: id, decision: 'approve' as const, expectedActionHash: actionHash }
  await client.decideAction.mutate(decision).catch(() => {})
  await killed

  client = await start()
  await until(async () => (await generation()).state === state, `the state “${state}”`)
  expect(fal.state.jobs).toHaveLength(jobs)
})
