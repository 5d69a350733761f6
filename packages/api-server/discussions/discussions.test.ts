import { afterAll, beforeAll, expect, it } from 'vitest'
import { calls } from '../sample/sample-agent.ts'
import { type FounderAtWork, founderAtWork } from '../testing/founder-at-work.ts'

let at: FounderAtWork
beforeAll(async () => {
  at = await founderAtWork()
})
afterAll(() => at.close())

const start = (title: string, more = {}) =>
  at.founder.startWorkspaceDiscussion({
    workspaceSlug: at.workspaceSlug,
    title,
    openingMessage: 'What do you think?',
    requestId: title,
    ...more,
  })
const list = (more = {}) =>
  at.founder.listWorkspaceDiscussions({ workspaceSlug: at.workspaceSlug, archived: false, ...more })
const titles = async (more = {}) => (await list(more)).items.map(item => item.title)

it('starts one discussion for each request, after its template’s words', async () => {
  const { workspaceSlug } = at
  const rule = { slug: 'planning-rules' as const, scope: 'workspace' as const, reason: '' }
  await at.founder.saveOperatingDocument({ workspaceSlug, ...rule, content: 'Plan on Mondays.' })
  const { sessionId } = await start('Rules', { template: 'working_agreements' })
  expect(await start('Rules', { template: 'working_agreements' })).toEqual({ sessionId })
  const { messages, engineOptions } = await at.founder.getMission({ sessionId })
  expect(engineOptions.surface).toBe('company_discussion')
  expect(messages).toMatchObject([
    { userId: null, content: expect.stringContaining('Plan on Mondays.') },
    { userId: expect.any(String), content: 'What do you think?' },
  ])
  expect((await list()).items).toMatchObject([{ id: sessionId, title: 'Rules', archived: false }])
})

it('closes, reopens and renames only what the founder has seen', async () => {
  const { sessionId } = await start('Price')
  const change = (expectedUpdatedAt: string, more: { title?: string; archived?: boolean }) =>
    at.founder.updateWorkspaceDiscussion({
      workspaceSlug: at.workspaceSlug,
      sessionId,
      expectedUpdatedAt,
      ...more,
    })
  const seen = (await list()).items[0]!.updatedAt
  await change(seen, { title: 'Prices' })
  await expect(change(seen, { archived: true })).rejects.toThrow(/changed since/)
  await change((await list()).items[0]!.updatedAt, { archived: true })
  expect(await titles()).not.toContain('Prices')
  const [closed] = (await list({ archived: true })).items
  // Its agent was told to stop.
  expect(closed).toMatchObject({ title: 'Prices', archived: true, runStatus: 'Stopped' })
  await change(closed!.updatedAt, { archived: false })
  expect((await titles())[0]).toBe('Prices')
  await expect(change(closed!.updatedAt, {})).rejects.toThrow(/either/)
})

it('refuses an initiative under the name of a discussion', async () => {
  const { workspaceSlug } = at
  const { sessionId } = await at.founder.startMission({ workspaceSlug, objective: 'x' })
  const { updatedAt: expectedUpdatedAt } = await at.founder.getMission({ sessionId })
  await expect(
    at.founder.updateWorkspaceDiscussion({ workspaceSlug, sessionId, expectedUpdatedAt, archived: true }),
  ).rejects.toThrow('This discussion was not found.')
})

it('pages from the newest on, and ends with the last', async () => {
  const all = await titles()
  const first = await list({ limit: 1 })
  const rest = await list({ cursor: first.nextCursor, limit: all.length - 1 })
  expect([...first.items, ...rest.items].map(item => item.title)).toEqual(all)
  expect(rest.nextCursor).toBeNull()
})

it('knows on request what waits and how initiatives go, and notes a number that the founder tells', async () => {
  const { workspaceSlug } = at
  await at.founder.startMission({ workspaceSlug, objective: 'Open in winter' })
  const { sessionId } = await start('Today')
  const metric = { label: 'Support calls', description: '', format: 'count', aggregation: 'total' }
  const [work] = await at.agent.reports(
    sessionId,
    calls('read_work', {}),
    calls('record_reading', {
      metric: { ...metric, goodDirection: 'down' },
      value: 38,
      observedAt: new Date().toISOString(),
      source: 'The founder',
    }),
  )
  expect(work).toMatchObject({ content: expect.stringContaining('[Open in winter](/initiatives/') })
  expect(await at.founder.listLatestReadings({ workspaceSlug })).toMatchObject([{ value: 38 }])
})
