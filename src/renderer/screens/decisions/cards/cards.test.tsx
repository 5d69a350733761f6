import { screen } from '@testing-library/react'
import { expect, it, onTestFinished, vi } from 'vitest'
import { mapQueueItem } from '../../../data/decision-queue.model.ts'
import { socialPost } from '../../../testing/posts.ts'
import { actionRecord } from '../../../testing/records.ts'
import { renderScreen } from '../../../testing/render-screen.tsx'
import { ActionPayload } from '../ActionPayload.tsx'
import { adLines } from './AdCard.tsx'

const request = {
  title: 'Spring',
  prompt: 'Boats',
  model: 'm',
  mode: 'text-to-video',
  durationSeconds: 4,
  resolution: '720p',
  aspectRatio: '9:16',
  generateAudio: false,
  referenceMediaIds: [],
}
const quote = { estimatedCostCents: 1234, basis: '', pricedAt: '' }
const reply = {
  toolInput: {
    caseId: 'case 1',
    caseTitle: 'Double booking',
    customer: 'Ida',
    command: { kind: 'send_reply', content: 'The berth is yours.' },
    draftEventId: 'd',
    sourceRevision: 'r',
  },
}

it.each<[type: string, payload: object, says: string, leadsTo: string | null]>([
  ['act_on_case', reply, 'The berth is yours.', '/operations/cases/case%201?review=action-action-1'],
  [
    'generate_media',
    { request: { ...request, studioProjectId: 'p/1', studioSceneId: 's 2' }, quote },
    'Review prompt, references and $12.34 estimated fal charge.',
    '/video/p%2F1?scene=s%202&generation=action-1',
  ],
  ['generate_media', { request, quote }, '$12.34', '/assets?generation=action-1'],
  ['send_reply', { toolInput: 'Ahoy', reason: 'They asked twice' }, 'They asked twice', null],
  ['run_ad', { intent: { op: 'burn' } }, '"burn"', null],
])('shows what a %s covers', (type, payload, says, leadsTo) => {
  const { container } = renderScreen(
    <ActionPayload item={mapQueueItem(actionRecord({ type, payload: { ...payload } }))} />,
  )
  expect(container).toHaveTextContent(says)
  expect(screen.queryByRole('link')?.getAttribute('href') ?? null).toBe(leadsTo)
})

it('bounds what it shows, down to the exact record on a press', async () => {
  const row = actionRecord({ type: 'act_on_case', payload: { ...reply }, actionHash: 'h'.repeat(64) })
  const { container, user } = renderScreen(<ActionPayload item={mapQueueItem(row)} />)
  expect(container).not.toHaveTextContent('hhh')
  await user.click(screen.getByRole('button', { name: 'Show all' }))
  expect(container).toHaveTextContent('"sourceRevision": "r"')
  expect(container).toHaveTextContent('hhh')
})

it('cuts off nothing that comes into force', () => {
  const tall = vi.spyOn(Element.prototype, 'scrollHeight', 'get').mockReturnValue(9000)
  onTestFinished(() => tall.mockRestore())
  const rules = Array.from({ length: 40 }, (_, at) => `${at + 1}. Rule`).join('\n')
  const payload = {
    slug: 'writing',
    title: 'Writing',
    scope: 'workspace',
    archive: false,
    sources: [],
    reason: 'They asked',
    before: rules,
    after: `${rules}\n41. Never on Fridays`,
  }
  const row = actionRecord({ type: 'update_operating_document', payload })
  renderScreen(<ActionPayload item={mapQueueItem(row)} />)
  const isCut = (words: string) => screen.getByText(words).closest('[data-cut]') !== null
  expect(isCut('They asked')).toBe(true)
  expect(isCut('41. Never on Fridays')).toBe(false)

  const brief = {
    workItemId: 'w',
    title: 'Berths',
    workingDirectory: '/havn',
    acceptanceCriteria: 'It works',
  }
  const build = { ...brief, description: 'Book a berth', outcome: '' }
  renderScreen(<ActionPayload item={mapQueueItem(actionRecord({ type: 'start_build', payload: build }))} />)
  for (const words of ['Book a berth', 'It works', '/havn']) expect(isCut(words)).toBe(false)
  const budget = { ...ad, ad: null, intent: { op: 'budget', adId: 'ad-1', dailyBudgetCents: 2000 } }
  renderScreen(<ActionPayload item={mapQueueItem(actionRecord({ type: 'run_ad', payload: budget }))} />)
  expect(isCut('€20.00')).toBe(false)
})

it('says before a Build starts where its files will lie', () => {
  const payload = { workItemId: 'w', title: 'Berths', description: '', outcome: '', acceptanceCriteria: '' }
  const build = actionRecord({ type: 'start_build', payload: { ...payload, workingDirectory: null } })
  renderScreen(<ActionPayload item={mapQueueItem(build)} />)
  expect(screen.getByText(/its files would lie in a hidden one/)).toBeVisible()
  expect(screen.getByRole('link', { name: /^Choose one/ })).toHaveAttribute('href', '/initiatives/mission-1')
})

const said = (words: string) => `${words} 10\u200f not 90`
const document = { role: 'canonical', parentArtifactId: null, lane: null, contentHash: '', briefStamp: '' }
const social = { platform: 'x', accountId: 'a' }

it.each<[type: string, marks: number, payload: object]>([
  [
    'approve_initiative_plan',
    4,
    {
      initiativeTitle: 'Spring',
      briefStamp: '',
      contract: { target: said('Sell'), closeCondition: said('Sold') },
      plans: [{ ...document, artifactId: 'a', versionId: 'v', title: said('Plan'), content: '' }],
      trees: [{ rootId: 'r', title: said('Task'), content: '', tasksHash: '' }],
    },
  ],
  [
    'change_initiative_plan',
    4,
    {
      summary: said('Cheaper'),
      initiativeTitle: 'Spring',
      edits: [
        {
          op: 'update',
          recordId: 't',
          title: said('Pay'),
          changes: { owner: { before: said('Ida'), after: said('Per') } },
        },
      ],
      titles: {},
    },
  ],
  [
    'update_operating_document',
    // The new text stands in the changes and whole.
    4,
    {
      slug: 's',
      title: 'Money',
      scope: 'workspace',
      archive: false,
      sources: [],
      reason: said('Asked'),
      before: said('Pay'),
      after: said('Give'),
    },
  ],
  [
    'act_on_case',
    3,
    {
      toolInput: {
        ...reply.toolInput,
        caseTitle: said('Refund'),
        customer: said('Ida'),
        command: { kind: 'send_reply', content: said('We pay') },
      },
    },
  ],
  [
    'send_lead_message',
    2,
    {
      leadId: 'l',
      draftId: 'd',
      letter: { to: 'ida@e.com', subject: said('Offer'), text: said('Pay'), answers: null, messageId: 'm' },
    },
  ],
  [
    'answer_on_network',
    1,
    {
      ...social,
      threadId: 't',
      to: 'Ida',
      text: said('Pay'),
      goesTo: { kind: 'conversation', conversationId: 'c' },
    },
  ],
  [
    'publish_social_post',
    3,
    {
      postId: 'p',
      connectionId: 'c',
      reason: said('Spring'),
      labels: { a: said('@havn') },
      intent: {
        text: '',
        media: [],
        destinations: [{ ...social, caption: said('Pay'), settings: {} }],
        time: { kind: 'on_approval' },
      },
    },
  ],
  [
    'run_ad',
    2,
    {
      adId: 'ad',
      intent: { op: 'resume', adId: 'ad' },
      labels: { name: '', creative: said('Pay'), account: null, adAccount: null, platform: 'x' },
      ad: null,
      maxSpendCents: 1,
      currency: 'EUR',
      reason: said('It sells'),
    },
  ],
])('marks what turns the order of figures around on the card of a %s', (type, marks, payload) => {
  const { container } = renderScreen(
    <ActionPayload item={mapQueueItem(actionRecord({ type, payload: { ...payload } }))} />,
  )
  expect(container.textContent).not.toContain('\u200f')
  expect(screen.getAllByText('U+200F')).toHaveLength(marks)
})

const ad = {
  adId: 'ad-1',
  labels: { name: 'Berths', platform: 'instagram', creative: 'Ahoy', account: '@havn', adAccount: null },
  maxSpendCents: 4500,
  currency: 'EUR',
  reason: null,
}

it('names exactly what an ad runs, and what a change leaves as it is', () => {
  const boost = {
    op: 'boost' as const,
    accountId: 'a',
    adAccountId: 'b',
    postId: 'post-1',
    goal: 'traffic' as const,
    dailyBudgetCents: 1500,
    endsAt: '2026-03-06T00:00:00Z',
    audience: { kind: 'reach' as const, countries: ['US', 'CA'], ageMin: 18, ageMax: 65 },
  }
  expect(adLines({ ...ad, intent: boost, ad: null }, 'UTC')).toEqual([
    ['Creative', 'Ahoy'],
    ['Account', '@havn'],
    ['Audience', 'US, CA · ages 18–65'],
    ['Daily budget', '€15.00'],
    ['Ends', expect.stringContaining('Mar 5')],
    ['Maximum spend', '€45.00'],
  ])
  const running = {
    dailyBudgetCents: 1000,
    endsAt: null,
    audience: { kind: 'saved' as const, audienceId: 's', name: 'Skippers' },
  }
  const budget = { op: 'budget' as const, adId: 'ad-1', dailyBudgetCents: 2000 }
  expect(adLines({ ...ad, intent: budget, ad: running }, 'UTC').slice(2)).toEqual([
    ['Audience', 'Skippers'],
    ['Daily budget', '€20.00'],
    ['Daily budget now', '€10.00'],
    ['Maximum spend', '€45.00'],
  ])
})

it('says on the card of a post where its film is already', async () => {
  const post = socialPost({ intent: { ...socialPost().intent, media: [{ mediaId: 'film', kind: 'video' }] } })
  const payload = { postId: post.id, connectionId: 'c', reason: null, labels: {}, intent: post.intent }
  const [there] = post.destinations
  renderScreen(
    <ActionPayload item={mapQueueItem(actionRecord({ type: 'publish_social_post', payload }))} />,
    {
      listFilmPosts: [
        post,
        ...['earlier', 'again'].map(id =>
          socialPost({ id, destinations: [{ ...there!, status: 'published' }] }),
        ),
      ],
    },
  )
  await screen.findByText('This film already has a post on LinkedIn · Havn (published).')
})
