import type { CreativeRun } from '@quorvane/api-server'
import type { CreativePolicy } from '@quorvane/operating-contracts'
import { newVideoDocument, newVideoScene } from '@quorvane/operating-contracts'
import { screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { describe, expect, it, test, vi } from 'vitest'
import { NEW_GENERATION } from '../../../data/creative.model.ts'
import { refusal } from '../../../testing/api-stub.ts'
import { socialPost } from '../../../testing/posts.ts'
import { renderScreen } from '../../../testing/render-screen.tsx'
import { VideoStudio } from '../VideoStudio.tsx'
import { revised } from './CandidateRevision.tsx'
import { confirmed } from './owner-review.ts'

const library = { connected: true, models: [], assets: [], generations: [] }
const policy: CreativePolicy = {
  version: 1,
  revision: 1,
  mode: 'per_generation',
  paused: false,
  defaultTaskLimitCents: 2000,
  dailyLimitCents: null,
  maxAttempts: 6,
}
const document = {
  ...newVideoDocument('Dawn', '9:16'),
  scenes: [newVideoScene('s1', 1), newVideoScene('s2', 2)],
}
const criterion = {
  id: 'heard',
  description: 'Waves are heard.',
  blocking: true,
  evidenceKind: 'audio' as const,
}
const review = {
  id: 'r1',
  version: 1 as const,
  revision: 0,
  title: '',
  runId: 'run',
  subjectVersionId: 'p@1',
  stage: 'footage' as const,
  inspectionReceiptIds: ['seen'],
  findings: [
    { criterionId: 'heard', verdict: 'unknown' as const, note: 'I can’t hear.' },
    { criterionId: 'seen', verdict: 'fail' as const, note: 'No boat.' },
  ],
  decision: 'human_review' as const,
}
const run: CreativeRun = {
  id: 'run',
  revision: 3,
  state: 'needs_attention',
  nextAction: null,
  brief: {
    version: 1,
    revision: 0,
    title: 'The season opens',
    audience: 'Harbour masters',
    message: 'Berths fill themselves.',
    callToAction: '',
    topic: '',
    durationSeconds: 15,
    criteria: [criterion],
    referenceMediaIds: [],
    referenceHashes: {},
    companySourceVersionIds: [],
    candidateProjectIds: [],
  },
  briefVersionId: 'brief',
  candidates: [{ id: 'p', versionId: 'p@1', document }],
  attempts: [],
  findings: [review],
  renders: [],
  selectedRenderId: null,
  costs: { accountedCents: 1250, reservedCents: 1250, actualCents: null },
  lastError: null,
  pendingActions: [],
  pendingAllowances: [],
  authorization: null,
  authorizationActionId: null,
  programId: null,
  missionId: null,
  postText: null,
  lastReply: null,
  unconfirmed: [],
}
const open = (changes: Partial<CreativeRun>, answers: object = {}) =>
  renderScreen(
    <VideoStudio />,
    {
      getCreativeRun: { ...run, isGenerated: false, ...changes },
      getCreativePolicy: policy,
      listCreativeLibrary: library,
      ...answers,
    },
    { route: '/video/runs/run', path: '/video/runs/:runId' },
  )

it('confirms what the founder heard, and goes on with the revision that was shown', async () => {
  const { called } = open({}, { confirmCreativeReview: null, resumeCreativeRun: null })
  const confirm = await screen.findByRole('button', { name: 'Confirm and continue' })
  expect(confirm).toBeDisabled()
  await userEvent.click(screen.getByRole('checkbox', { name: /Waves are heard/ }))
  await userEvent.click(confirm)
  await expect.poll(() => called('resumeCreativeRun')).toHaveLength(1)
  expect(called('confirmCreativeReview')).toMatchObject([
    { input: { expectedRunRevision: 3, confirmedCriterionIds: ['heard'] } },
  ])
  expect(called('resumeCreativeRun')).toMatchObject([{ input: { expectedRevision: 3 } }])
})

it('leads from what the film waits for to where the founder confirms it', async () => {
  const words = 'Check by watching and listening what the agent could not judge.'
  const show = vi.spyOn(Element.prototype, 'scrollIntoView')
  open({ nextAction: words })
  await userEvent.click(await screen.findByRole('button', { name: words }))
  expect(show.mock.contexts).toEqual([screen.getByRole('region', { name: 'Human evidence review' })])
})

it('shows what its agent said last, and asks about a video that fal never confirmed', async () => {
  const lastReply = 'I can’t do this: the brief needs footage of a real boat.'
  open({ lastReply, unconfirmed: [{ executionId: 'e1', title: 'Dawn', error: null }] })
  await screen.findByText(lastReply)
  expect(screen.getByRole('button', { name: 'fal made it' })).toBeEnabled()
})

it('leads to fal before a paid take is approved, where it isn’t connected', async () => {
  const quote = { estimatedCostCents: 232, basis: '', pricedAt: '' }
  const pendingActions = [{ id: 'a', hash: 'h', request: { ...NEW_GENERATION, title: 'Dawn' }, quote }]
  open({ pendingActions }, { listCreativeLibrary: { ...library, connected: false } })
  const link = await screen.findByRole('link', { name: 'Connect fal' })
  expect(link).toHaveAttribute('href', expect.stringContaining('/settings/integrations?open=fal'))
})

it('says of a finished film where it is posted', async () => {
  const cut = { id: 'cut', projectId: 'p', projectVersionId: 'p@1', status: 'ready' as const }
  const renders = [{ ...cut, mediaId: 'film', reviewId: 'r1', postText: null, error: null }]
  const [there] = socialPost().destinations
  const listFilmPosts = [socialPost({ destinations: [{ ...there!, status: 'published' }] })]
  open({ state: 'ready', renders, selectedRenderId: 'cut' }, { listFilmPosts })
  await screen.findByText('This film already has a post on LinkedIn · Havn (published).')
  expect(screen.getByRole('link', { name: 'Post this cut' })).toBeVisible()
})

it('turns only open findings into a pass', () => {
  const { findings, inspectionReceiptIds } = confirmed(review, ['heard', 'seen'])
  expect(findings.map(({ verdict }) => verdict)).toEqual(['pass', 'fail'])
  expect(inspectionReceiptIds).toEqual(['seen'])
})

test.each<[CreativeRun['state'], resume: boolean, pause: boolean]>([
  ['paused', true, false],
  ['planning', true, true],
  ['generating', false, true],
  ['awaiting_approval', false, false],
  ['ready', false, false],
])('a run that is %s can be resumed: %s, paused: %s', async (state, resume, pause) => {
  open({ state, lastReply: 'The take waits for your yes.' })
  await screen.findByText('Committed estimate')
  expect(Boolean(screen.queryByText(/^The take waits/))).toBe(!pause)
  expect(Boolean(screen.queryByRole('button', { name: 'Resume production' }))).toBe(resume)
  expect(Boolean(screen.queryByRole('button', { name: 'Pause run' }))).toBe(pause)
})

describe('a brief', () => {
  const answers = {
    listVideoProjects: [],
    listCreativeRuns: [],
    listCreativeLibrary: library,
    resumeCreativeRun: () => {
      throw refusal('CONFLICT', 'No.')
    },
  }
  const place = { route: '/video', path: '/video' }

  it('takes along a photo that the founder adds, and what they write while it comes', async () => {
    let arrive = () => {}
    vi.stubGlobal(
      'fetch',
      () =>
        new Promise<Response>(done => {
          arrive = () => done(Response.json({ key: 'k', mimeType: 'image/png' }))
        }),
    )
    const photo = { id: 'photo', title: 'Shop', description: null, mimeType: 'image/png', createdAt: '' }
    const { called } = renderScreen(
      <VideoStudio />,
      { ...answers, uploadMedia: photo, createCreativeRun: { runId: 'new' } },
      place,
    )
    const file = new File(['x'], 'shop.png', { type: 'image/png' })
    await userEvent.upload(await screen.findByLabelText('Add images or a video'), file)
    for (const label of ['Video name', 'Audience', 'Main message'])
      await userEvent.type(screen.getByLabelText(label), 'Words')
    expect(screen.getByRole('button', { name: 'Create brief and start' })).toBeDisabled()
    arrive()
    await screen.findByRole('button', { name: '+ Add files' })
    await userEvent.click(screen.getByRole('button', { name: 'Create brief and start' }))
    await expect
      .poll(() => called('createCreativeRun')[0]?.input)
      .toMatchObject({ brief: { title: 'Words', message: 'Words', referenceMediaIds: ['photo'] } })
  })

  it('is created once however often it is tried, and opens although it could not start', async () => {
    let isLost = true
    const { called, address } = renderScreen(
      <VideoStudio />,
      {
        ...answers,
        createCreativeRun: () => {
          if (isLost) throw refusal('BAD_REQUEST', 'Too long.')
          return { runId: 'new' }
        },
      },
      place,
    )
    for (const label of ['Video name', 'Audience', 'Main message'])
      await userEvent.type(await screen.findByLabelText(label), 'Words')
    const create = screen.getByRole('button', { name: 'Create brief and start' })
    await userEvent.click(create)
    expect(await screen.findByText('Too long.')).toBeVisible()
    isLost = false
    await userEvent.click(create)
    await expect.poll(address).toBe('/video/runs/new')
    const [first, second] = called('createCreativeRun').map(
      ({ input }) => (input as { requestKey: string }).requestKey,
    )
    expect(second).toBe(first)
  })

  it('is started although the founder looks at something else meanwhile', async () => {
    let answer = (_run: { runId: string }) => {}
    const { called, unmount } = renderScreen(
      <VideoStudio />,
      { ...answers, createCreativeRun: () => new Promise(resolve => (answer = resolve)) },
      place,
    )
    for (const label of ['Video name', 'Audience', 'Main message'])
      await userEvent.type(await screen.findByLabelText(label), 'Words')
    await userEvent.click(screen.getByRole('button', { name: 'Create brief and start' }))
    unmount()
    answer({ runId: 'new' })
    await expect.poll(() => called('resumeCreativeRun')).toHaveLength(1)
  })
})

it('keeps words that were meant for a candidate until they are saved', async () => {
  const first = open({})
  await first.user.click(await screen.findByRole('button', { name: 'Revise hook' }))
  await first.user.type(screen.getByLabelText('Hook script'), 'Ahoy')
  await first.user.click(screen.getByRole('button', { name: 'Revise music' }))
  await first.user.click(screen.getByRole('button', { name: 'Revise hook' }))
  first.unmount()
  const { user, called } = open({}, { saveVideoProject: { document } })
  expect(await screen.findByLabelText('Hook script')).toHaveValue('Ahoy')
  await user.click(screen.getByRole('button', { name: 'Save revision' }))
  await expect.poll(() => screen.queryByLabelText('Hook script')).toBeNull()
  expect(called('saveVideoProject')).toMatchObject([{ input: { document: { script: 'Ahoy' } } }])
})

test('a revision changes one thing of the document as last read', () => {
  expect(revised(document, 'caption', 'Ahoy').scenes.map(({ caption }) => caption)).toEqual(['Ahoy', ''])
  expect(revised({ ...document, soundtrackMediaId: 'm' }, 'music', 'none').soundtrackMediaId).toBeNull()
  expect(revised(document, 'hook', 'Ahoy').script).toBe('Ahoy')
})
