import type { CreativeGeneration, CreativeLibrary } from '@quorvane/api-server'
import { referenceFault } from '@quorvane/operating-contracts'
import { act, fireEvent, screen, within } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { describe, expect, it, test, vi } from 'vitest'
import { NEW_GENERATION, savedName } from '../../data/creative.model.ts'
import { forgetDrafts } from '../../data/drafts/draft.ts'
import { refusal } from '../../testing/api-stub.ts'
import { showInSight } from '../../testing/in-sight.ts'
import { renderScreen } from '../../testing/render-screen.tsx'
import { Assets } from './Assets.tsx'
import { GenerationForm } from './GenerationForm.tsx'
import { withReferences } from './References.tsx'
import { variantOf } from './use-generation-request.ts'
import { withMode } from './VideoSettings.tsx'

const modes = ['text-to-video', 'image-to-video', 'reference-to-video'] as const
const generation: CreativeGeneration = {
  id: 'g1',
  actionHash: 'hash',
  createdAt: '2026-03-01T10:00:00Z',
  request: { ...NEW_GENERATION, title: 'Dawn', prompt: 'Boats leave.' },
  quote: { estimatedCostCents: 463, basis: 'By length.', pricedAt: '2026-12-01' },
  state: 'Pending',
  error: null,
  mediaId: null,
  missionId: null,
  unconfirmedExecutionId: null,
}
const library: CreativeLibrary = {
  connected: true,
  models: [
    {
      id: 'seedance-2.5',
      label: 'Seedance 2.5',
      modes: [...modes],
      maxDurationSeconds: 30,
      resolutions: ['720p'],
    },
  ],
  assets: [
    {
      id: 'a1',
      title: 'Quay',
      description: 'At launch',
      mimeType: 'image/png',
      createdAt: '2026-03-01T00:00:00Z',
    },
  ],
  generations: [generation],
}
const NO_READ = { loading: false, error: null, retry() {} }
const show = (route: string, answers: object = {}) =>
  renderScreen(
    <Assets />,
    { listCreativeLibrary: library, listMissionBoard: [], ...answers },
    { route, path: route.split('?')[0]! },
  )

it('approves a paid video only after its cost was acknowledged, citing what was shown', async () => {
  const { called } = show('/assets?generation=g1', { decideAction: { status: 'Approved' } })
  const approve = await screen.findByRole('button', { name: 'Approve and generate' })
  expect(approve).toBeDisabled()
  await userEvent.click(screen.getByRole('checkbox', { name: /estimated \$4\.63 fal charge/ }))
  await userEvent.click(approve)
  expect(called('decideAction')).toMatchObject([
    { input: { actionId: 'g1', decision: 'approve', expectedActionHash: 'hash' } },
  ])
})

const LIMIT = 'Only $2.00 of today’s limit for videos is left.'

it.each([
  [refusal('PRECONDITION_FAILED', LIMIT), /^The decision could not be confirmed\..* Only \$2\.00 of today’s/],
  [new Error('The connection broke.'), /^The decision could not be confirmed\..* before trying again\.$/],
])('says why a paid video was not approved: %s', async (cause, words) => {
  const decideAction = () => {
    throw cause
  }
  show('/assets?generation=g1', { decideAction })
  await userEvent.click(await screen.findByRole('checkbox', { name: /fal charge/ }))
  await userEvent.click(screen.getByRole('button', { name: 'Approve and generate' }))
  expect((await screen.findByRole('alert')).textContent).toMatch(words)
})

it.each([
  ['uncertain', /has not confirmed this submission/, 0],
  ['Pending', 'Needs approval', 1],
  ['a later state', 'a later state', 1],
])('offers what a generation in the state "%s" allows', async (state, words, refreshes) => {
  show('/assets?generation=g1', {
    listCreativeLibrary: { ...library, generations: [{ ...generation, state }] },
  })
  expect((await screen.findAllByText(words)).length).toBeGreaterThan(0)
  expect(screen.queryAllByRole('button', { name: 'Refresh status' })).toHaveLength(refreshes)
})

it('lets the founder say what became of a video that fal never confirmed', async () => {
  const unsure = { ...generation, state: 'uncertain', unconfirmedExecutionId: 'e1' }
  const { called } = show('/assets?generation=g1', {
    listCreativeLibrary: { ...library, generations: [unsure] },
    resolveWorkspaceOperation: null,
  })
  await userEvent.click(await screen.findByRole('button', { name: 'fal did not' }))
  expect(called('resolveWorkspaceOperation')).toMatchObject([
    { input: { executionId: 'e1', applied: false } },
  ])
})

it('asks for one paid video, however often its answer is lost', async () => {
  let isLost = true
  const { called } = show('/assets/new', {
    proposeMediaGeneration() {
      if (isLost) throw new Error('The connection broke.')
      return { id: 'g1' }
    },
  })
  await userEvent.type(await screen.findByLabelText('Title'), 'Dawn')
  await userEvent.type(screen.getByLabelText('Prompt'), 'Boats')
  const propose = screen.getByRole('button', { name: 'Review generation' })
  await userEvent.click(propose)
  expect(await screen.findByText(/The review could not be created/)).toBeVisible()
  isLost = false
  await userEvent.click(propose)
  await expect.poll(() => called('proposeMediaGeneration')).toHaveLength(2)
  const [first, second] = called('proposeMediaGeneration').map(
    ({ input }) => (input as { requestId?: string }).requestId,
  )
  expect(first).toBeTruthy()
  expect(second).toBe(first)
})

it('puts a revision in the place of the request that still waits', async () => {
  const { called } = show('/assets/new?variant=g1', { proposeMediaGeneration: { id: 'g2' } })
  await userEvent.click(await screen.findByRole('button', { name: 'Review generation' }))
  await expect.poll(() => called('proposeMediaGeneration')).toMatchObject([{ input: { insteadOf: 'g1' } }])
})

it('asks for one revision though its answer got lost, and the earlier request waits no more', async () => {
  const generations = [{ ...generation, state: 'Superseded' }]
  const { called } = show('/assets/new?variant=g1', { listCreativeLibrary: { ...library, generations } })
  await userEvent.click(await screen.findByRole('button', { name: 'Review generation' }))
  // The same words as the first time, so that it is known for the same request.
  await expect.poll(() => called('proposeMediaGeneration')).toMatchObject([{ input: { insteadOf: 'g1' } }])
})

it('drops an estimate of a request that changed meanwhile', async () => {
  let answer = (_quote: CreativeGeneration['quote']) => {}
  show('/assets/new', {
    quoteMediaGeneration: () =>
      new Promise(resolve => {
        answer = resolve
      }),
  })
  await userEvent.type(await screen.findByLabelText('Title'), 'Dawn')
  await userEvent.type(screen.getByLabelText('Prompt'), 'Boats')
  await userEvent.click(screen.getByRole('button', { name: 'Estimate cost' }))
  // A program may still write into a field that is locked for hands.
  fireEvent.change(screen.getByLabelText('Prompt'), { target: { value: 'Ships' } })
  answer(generation.quote)
  expect(await screen.findByRole('button', { name: 'Estimate cost' })).toBeEnabled()
  expect(screen.queryByText(/Estimated fal cost/)).toBeNull()
})

it('says when a request can’t be kept, and goes on', async () => {
  const full = vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new Error('Full')
  })
  renderScreen(
    <GenerationForm library={{ ...library, ...NO_READ }} draftStorageKey="scene" onProposed={() => {}} />,
    { listMissionBoard: [] },
  )
  await userEvent.type(await screen.findByLabelText('Prompt'), 'Boats')
  expect(screen.getByRole('alert')).toHaveTextContent('could not be kept on this device')
  expect(screen.getByLabelText('Prompt')).toHaveValue('Boats')
  full.mockRestore()
})

it('keeps an unsent request while the founder looks at something else', async () => {
  const { unmount } = show('/assets/new')
  await userEvent.type(await screen.findByLabelText('Prompt'), 'Boats at dawn')
  unmount()
  show('/assets/new')
  expect(await screen.findByLabelText('Prompt')).toHaveValue('Boats at dawn')
})

it('doesn’t bring back after a reload what was taken out of a variant', async () => {
  const request = { ...generation.request, campaignLabel: 'Spring' }
  const answers = { listCreativeLibrary: { ...library, generations: [{ ...generation, request }] } }
  const { unmount } = show('/assets/new?variant=g1', answers)
  await userEvent.clear(await screen.findByLabelText('Campaign label'))
  unmount()
  forgetDrafts()
  show('/assets/new?variant=g1', answers)
  expect(await screen.findByLabelText('Campaign label')).toHaveValue('')
})

it('finds assets by their description, and says what is missing', async () => {
  show('/assets')
  const search = await screen.findByRole('textbox', { name: 'Search assets' })
  await userEvent.type(search, 'LAUNCH')
  expect(within(screen.getByRole('region', { name: /Library/ })).getByText('Quay')).toBeVisible()
  await userEvent.type(search, ' x')
  expect(screen.getByText('No assets match this search.')).toBeVisible()
})

it('takes the founder’s own photos into the library, and says which it can’t', async () => {
  vi.stubGlobal('fetch', async (_address: string, { body }: { body: FormData }) =>
    (body.get('file') as File).name === 'shop.png'
      ? Response.json({ key: 'k', mimeType: 'image/png' })
      : Response.json({ error: 'This file is too large.' }, { status: 413 }),
  )
  const shop = { ...library.assets[0]!, id: 'a2', title: 'shop.png' }
  const assets = [...library.assets]
  show('/assets', {
    listCreativeLibrary: () => ({ ...library, assets: [...assets] }),
    uploadMedia: () => {
      assets.unshift(shop)
      return shop
    },
  })
  const files = ['shop.png', 'film.mp4'].map(
    name => new File(['x'], name, { type: name.endsWith('png') ? 'image/png' : 'video/mp4' }),
  )
  await userEvent.upload(await screen.findByLabelText('Add images or a video'), files)
  expect(await screen.findByRole('alert')).toHaveTextContent('This file is too large.')
  expect(await screen.findByText('shop.png')).toBeVisible()
})

it('says of an iPhone’s photo what helps, and takes the others', async () => {
  const sent = vi.fn()
  vi.stubGlobal('fetch', async (_address: string, { body }: { body: FormData }) => {
    sent((body.get('file') as File).name)
    return Response.json({ key: 'k', mimeType: 'image/png' })
  })
  show('/assets', { uploadMedia: library.assets[0] })
  // Some systems give it no type.
  const files = [new File(['x'], 'IMG_1.HEIC'), new File(['x'], 'shop.png', { type: 'image/png' })]
  await userEvent.upload(await screen.findByLabelText('Add images or a video'), files)
  expect(await screen.findByRole('alert')).toHaveTextContent('as JPEG first')
  await screen.findByRole('button', { name: '+ Add files' })
  expect(sent.mock.calls).toEqual([['shop.png']])
})

it('loads a film while it is in sight, and keeps one that was played', async () => {
  const seen = showInSight()
  const films = ['Quay', 'Pier'].map(title => ({
    ...library.assets[0]!,
    ...{ id: title, title, mimeType: 'video/webm' },
  }))
  show('/assets', { listCreativeLibrary: { ...library, assets: films } })
  const film = await screen.findByLabelText('Quay')
  const loaded = () => films.map(({ title }) => screen.getByLabelText(title).hasAttribute('src'))
  expect(loaded()).toEqual([false, false])
  act(() => seen())
  expect(loaded()).toEqual([true, true])
  expect(film).not.toHaveAttribute('controls')
  await userEvent.hover(film)
  expect(film).toHaveAttribute('controls')
  fireEvent.play(film)
  act(() => seen(false))
  expect(loaded()).toEqual([true, false])
})

describe('a request', () => {
  const request = { ...NEW_GENERATION, mode: 'reference-to-video' as const }
  const filled = { ...request, referenceMediaIds: ['a', 'b'], referenceVideoMediaIds: ['v'] }
  test.each([
    ['text-to-video', [], undefined],
    ['image-to-video', ['a'], undefined],
    ['reference-to-video', ['a', 'b'], ['v']],
  ] as const)('keeps in the mode %s the references that it can use', (mode, referenceMediaIds, videos) => {
    expect(withMode(mode, filled)).toEqual({ mode, referenceMediaIds, referenceVideoMediaIds: videos })
  })
  test.each([
    ['text-to-video', ['a'], [], 'reference-to-video'],
    ['reference-to-video', [], [], 'text-to-video'],
    ['image-to-video', [], [], 'image-to-video'],
  ] as const)('from %s with %j and %j becomes %s', (mode, images, videos, becomes) => {
    expect(withReferences({ ...request, mode }, [...images], [...videos]).mode).toBe(becomes)
  })
  test('varies what was made, and revises what was not', () => {
    const long = { ...generation, request: { ...generation.request, title: 'x'.repeat(160) } }
    expect(variantOf({ ...long, mediaId: 'm' })).toMatchObject({
      title: `${'x'.repeat(150)} variant`,
      parentMediaId: 'm',
    })
    expect(variantOf(long).title).toMatch(/ revision$/)
    expect(variantOf(long).parentMediaId).toBeUndefined()
  })
})

const MB = 1024 ** 2
test.each([
  [Array(4).fill({ type: 'image/png', size: 8 * MB }), null],
  [Array(5).fill({ type: 'image/png', size: 8 * MB }), /36 MB combined/],
  [[{ type: 'image/png', size: 9 * MB }], /8 MB each/],
  [Array(2).fill({ type: 'video/mp4', size: 30 * MB }), /50 MB combined/],
  [[{ type: 'image/gif', size: 1 }], /Choose JPG/],
])('files of %j as references: %s', (files, fault) => {
  const found = referenceFault(files)
  if (fault) expect(found).toMatch(fault)
  else expect(found).toBeNull()
})

test.each([
  ['Launch/teaser', 'video/mp4', 'Launch-teaser.mp4'],
  ['clip.MP4', 'video/mp4', 'clip.MP4'],
  ['voice', 'audio/mpeg', 'voice'],
])('%s of the type %s is saved as %s', (title, mimeType, name) => {
  expect(savedName({ title, mimeType })).toBe(name)
})
