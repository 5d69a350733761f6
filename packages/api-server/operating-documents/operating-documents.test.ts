import { afterAll, beforeAll, expect, it } from 'vitest'
import { conversationById } from '../conversations/conversation.ts'
import { calls } from '../sample/sample-agent.ts'
import { type FounderAtWork, founderAtWork } from '../testing/founder-at-work.ts'
import { givenTo } from '../turns/given/given.ts'

let at: FounderAtWork
beforeAll(async () => {
  at = await founderAtWork()
})
afterAll(() => at.close())

const company = async (name: string) => (await at.founder.createWorkspace({ name, timezone: 'UTC' })).slug
const slug = 'decision-rules'

it('follows the nearest copy, and lets no stale save through', async () => {
  const [first, second] = [await company('First'), await company('Second')]
  const read = async (workspaceSlug: string) => {
    const { scope, content } = await at.founder.getOperatingDocument({ workspaceSlug, slug })
    return [scope, content]
  }
  const save = (
    workspaceSlug: string,
    scope: 'account' | 'workspace',
    content: string,
    expectedRevision?: string,
  ) =>
    at.founder.saveOperatingDocument({
      workspaceSlug,
      slug,
      scope,
      content,
      reason: 'Test',
      expectedRevision,
    })

  expect((await read(first))[0]).toBe('baseline')
  await save(first, 'account', 'For all')
  const own = await save(second, 'workspace', 'For the second')
  expect([await read(first), await read(second)]).toEqual([
    ['account', 'For all'],
    ['workspace', 'For the second'],
  ])
  await expect(save(second, 'workspace', 'Unseen')).rejects.toThrow('changed since you opened it')
  await save(second, 'workspace', 'Again', own!.revision)
  await expect(save(second, 'workspace', 'Late', own!.revision)).rejects.toThrow(
    'changed since you opened it',
  )

  await at.founder.deleteWorkspace({ workspaceSlug: first })
  expect(await read(await company('Third'))).toEqual(['account', 'For all'])
})

it('keeps the last choice of how agents behave', async () => {
  const workspaceSlug = await company('Posture')
  const save = (content: string) =>
    at.founder.saveOperatingDocument({
      workspaceSlug,
      slug: 'posture',
      scope: 'workspace',
      content,
      reason: '',
    })
  await save('{"stage":"idea"}')
  await save('{"stage":"growth"}')
  await expect(save('{')).rejects.toThrow('not valid JSON')
  expect((await at.founder.listOperatingDocuments({ workspaceSlug })).posture).toEqual({ stage: 'growth' })

  const told = async () => {
    const { sessionId } = await at.founder.startMission({ workspaceSlug, objective: 'Learn' })
    const { store } = at.services
    return givenTo(store, conversationById(store, sessionId)).instructions
  }
  expect(await told()).toContain('Research a question')
  await save('{"riskTolerance":"bold","teamSize":7,"skillsOff":["research-a-question"]}')
  expect(await told()).toContain('The founder takes risks for speed')
  expect(await told()).not.toContain('Research a question')

  await save('{"compactionSize":"large"}')
  const mission = await at.founder.startMission({ workspaceSlug, objective: 'Remember' })
  const { id: executionId } = (await at.founder.getMission(mission)).run!
  const { turn } = await at.founder.claimRunnerWork({ executionId, deviceId: 'sample' })
  expect(turn?.compactAt).toBe(400_000)
})

it('tells a Build how the founder wants customers to be written to, since it makes the pages that they read', async () => {
  const workspaceSlug = await company('Fourth')
  await at.founder.saveOperatingDocument({
    workspaceSlug,
    slug: 'write-for-customers',
    scope: 'workspace',
    content: 'In German, say Du.',
    reason: '',
  })
  const { sessionId } = await at.founder.startBuildSession({ workspaceSlug, objective: 'Mend the cart' })
  const { store } = at.services
  expect(givenTo(store, conversationById(store, sessionId)).instructions).toContain('In German, say Du.')
})

it('gives agents what the founder approved, and nothing that moved on since', async () => {
  const { founder, workspaceSlug } = at
  const { sessionId } = await founder.startMission({ workspaceSlug, objective: 'Learn' })
  const planning = { workspaceSlug, slug: 'planning-rules' } as const
  const proposed = async (input: Record<string, unknown>) => {
    await at.agent.reports(
      sessionId,
      calls('propose_rule_change', { slug: planning.slug, reason: 'The last plan took too long.', ...input }),
    )
    const waiting = (await founder.listDecisionQueue({ workspaceSlug })).filter(row => row.kind === 'action')
    return waiting.at(-1)!
  }
  const approve = ({ id, actionHash }: { id: string; actionHash: string }) =>
    founder.decideAction({ actionId: id, decision: 'approve', expectedActionHash: actionHash })

  await proposed({ changes: [{ find: 'smallest step', replace: 'bold step' }] })
  const edit = await proposed({ changes: [{ find: 'smallest step', replace: 'boldest step' }] })
  expect(await founder.listDecisionQueue({ workspaceSlug })).toHaveLength(1)
  const overtaken = await proposed({ archive: true, scope: 'account' })
  expect((await founder.getOperatingDocument(planning)).scope).toBe('baseline')
  await approve(edit)
  const changed = await founder.getOperatingDocument(planning)
  expect(changed).toMatchObject({ scope: 'workspace', editedBy: 'agent' })
  expect(changed.content).toContain('Plan the boldest step')
  const next = await founder.startMission({ workspaceSlug, objective: 'Use it' })
  const { id: runId } = (await founder.getMission(next)).run!
  const work = await founder.claimRunnerWork({ executionId: runId, deviceId: 'sample' })
  expect(JSON.stringify(work)).toContain('Plan the boldest step')
  expect((await founder.getTurnReceipt({ runId })).entries).toContainEqual(
    expect.objectContaining({ kind: 'operating_rule', ref: `operating:planning-rules@${changed.revision}` }),
  )
  await expect(approve(overtaken)).rejects.toThrow('changed since this was proposed')
  // It would never reach the company that follows its own text.
  await expect(proposed({ archive: true, scope: 'account' })).rejects.toThrow('follows its own text')

  await approve(await proposed({ archive: true }))
  const archived = await founder.getOperatingDocument(planning)
  expect(archived.archived).toBe(true)
  expect(archived.content).toMatch(/^> Archived on \d{4}-\d\d-\d\d\n\nPlan the boldest/)
  const { id: artifactId, revision: expectedRevision, content } = archived
  expect(await founder.listArtifactVersions({ artifactId })).toHaveLength(2)
  const restored = {
    ...planning,
    scope: 'workspace',
    expectedRevision,
    content,
    reason: '',
    archived: false,
  } as const
  expect(await founder.saveOperatingDocument(restored)).toMatchObject({
    content: changed.content,
    archived: false,
  })
})

it.each(['another suggestion', 'the founder'])(
  'ends what can’t be approved once %s changed its text',
  async who => {
    const { founder, agent } = at
    const workspaceSlug = await company(who)
    const suggest = async (slug: string) => {
      const { sessionId } = await founder.startMission({ workspaceSlug, objective: 'Learn' })
      const change = { slug, archive: true, reason: 'Nobody needs it.' }
      const [made] = await agent.reports(sessionId, calls('propose_rule_change', change))
      await agent.ends(sessionId)
      return { sessionId, ...(made as { actionId: string }) }
    }
    const waiting = async () =>
      (await founder.listDecisionQueue({ workspaceSlug })).flatMap(row =>
        row.kind === 'action' ? [row] : [],
      )
    const first = await suggest('planning-rules')
    const overtaken = await suggest('planning-rules')
    const other = await suggest('build-rules')
    const shown = await waiting()
    const approve = ({ actionId }: { actionId: string }) => {
      const expectedActionHash = shown.find(({ id }) => id === actionId)!.actionHash
      return founder.decideAction({ actionId, decision: 'approve', expectedActionHash })
    }
    if (who === 'another suggestion') await approve(first)
    else {
      const text = { content: 'Plan calmly.', reason: 'Edited in Library' }
      await founder.saveOperatingDocument({
        workspaceSlug,
        slug: 'planning-rules',
        scope: 'workspace',
        ...text,
      })
    }
    expect((await waiting()).map(({ id }) => id)).toEqual([other.actionId])
    const { run } = await founder.getMission({ sessionId: overtaken.sessionId })
    const { turn } = await founder.claimRunnerWork({ executionId: run!.id, deviceId: 'sample' })
    expect(turn!.messages).toMatchObject([
      { content: expect.stringMatching(/^Overtaken: .* Propose it anew/) },
    ])
    // Another window may still show it.
    await expect(approve(overtaken)).rejects.toThrow('“Planning” changed since this was proposed.')
  },
)
