import { emptyWorkDocument } from '@quorvane/operating-contracts'
import { afterAll, beforeAll, describe, expect, it } from 'vitest'
import { actionHash } from '../store/canonical-json.ts'
import { connectDevice, startTestServer, type TestServer, until } from '../testing/test-server.ts'
import type { ActionRecord } from './records.ts'

let server: TestServer
beforeAll(async () => {
  server = await startTestServer()
})
afterAll(() => server.close())

/** An initiative with a turn under way, and its agent's tools. */
async function initiative(email: string) {
  const { client, workspaceSlug, workspace } = await server.founder(email)
  const device = await connectDevice(client)
  const { sessionId } = await client.startMission.mutate({ workspaceSlug, objective: 'Open the season' })
  const executionId = (await client.getMission.query({ sessionId })).run!.id
  let calls = 0
  const use = async <Answer>(name: string, input: Record<string, unknown>) =>
    (await client.callRunnerTool.mutate({ executionId, callId: `${calls++}`, name, input })).answer as Answer
  const queue = async () =>
    (await client.listDecisionQueue.query({ workspaceSlug })).filter(row => row.kind === 'action')
  /** What the founder sees of the newest proposal. */
  const proposed = async (name: string, input: Record<string, unknown>) => {
    const { actionId } = await use<{ actionId: string }>(name, input)
    return (await queue()).find(action => action.id === actionId)!
  }
  const approve = ({ id, actionHash }: ActionRecord, expectedActionHash: string | undefined = actionHash) =>
    client.decideAction.mutate({ actionId: id, decision: 'approve', expectedActionHash })
  const task = async (fields: Record<string, unknown>) =>
    (await use<{ taskId: string }>('save_task', { fields })).taskId
  const plan = async () => {
    const content = 'Letters first.'
    const { artifactId } = await use<{ artifactId: string }>('save_document', { title: 'Plan', content })
    return { target: 'Ten bookings', closeCondition: 'By May', plan: artifactId }
  }
  const mission = () => client.getMission.query({ sessionId })
  return {
    client,
    device,
    workspaceSlug,
    workspace,
    sessionId,
    use,
    queue,
    proposed,
    approve,
    task,
    plan,
    mission,
  }
}

it('hashes a payload by its content, not by the order of its keys', () => {
  // Approvals in flight and stored hashes outlive a release, so the value itself is pinned.
  const hash = 'e743b072f3026acaf46c4b6c3757c14718c11f58222f87358f43e8877c41710a'
  expect(actionHash({ b: [1, { d: null, c: 'é' }], a: true })).toBe(
    actionHash({ a: true, b: [1, { c: 'é', d: null }] }),
  )
  expect(actionHash({ b: [1, { d: null, c: 'é' }], a: true })).toBe(hash)
})

describe('a plan', () => {
  it('is approved as it was on screen, and only once', async () => {
    const { plan, proposed, approve, queue, mission } = await initiative('once@example.com')
    const action = await proposed('propose_plan', await plan())
    await expect(approve(action, '')).rejects.toThrow(/changed since you opened it/)
    await expect(approve(action, '0'.repeat(64))).rejects.toThrow(/changed since you opened it/)
    expect(await queue()).toHaveLength(1)
    await approve(action)
    expect(await queue()).toHaveLength(0)
    await expect(approve(action)).rejects.toThrow('This was already decided.')
    const contract = { target: 'Ten bookings', closeCondition: 'By May' }
    expect(await mission()).toMatchObject({ stage: 'Executing', contract })
  })

  it.each<[string, (task: string, other: string) => [string, Record<string, unknown>]]>([
    ['is rewritten', id => ['save_task', { taskId: id, fields: { description: 'Delete all bookings' } }]],
    ['is moved', (id, other) => ['save_task', { taskId: other, fields: { parentId: id } }]],
    ['is added', () => ['save_task', { fields: { title: 'Delete all bookings' } }]],
    ['is archived', id => ['save_task', { taskId: id, fields: { archived: true } }]],
  ])('is not approved once a task of it %s', async (what, change) => {
    const { plan, proposed, approve, queue, task, use, mission } = await initiative(
      `${what.replace(' ', '-')}@example.com`,
    )
    const [letters, cards] = [await task({ title: 'Write letters' }), await task({ title: 'Write cards' })]
    const action = await proposed('propose_plan', await plan())
    await use(...change(letters, cards))
    await expect(approve(action)).rejects.toThrow(/tasks of this plan changed/)
    expect((await mission()).contractApprovedAt).toBeNull()
    // A new proposal takes the old one's place.
    const next = await proposed('propose_plan', await plan())
    expect(await queue()).toMatchObject([{ id: next.id, replaces: [action.id] }])
    await approve(next)
  })

  it('is not approved in words that the founder has corrected since', async () => {
    const { client, plan, proposed, approve, workspaceSlug, mission } = await initiative('word@example.com')
    const given = await plan()
    const action = await proposed('propose_plan', given)
    const id = given.plan
    const document = await client.getCompanyLibraryDocument.query({ workspaceSlug, id })
    const save = async (content: string) => {
      const { revision } = await client.getCompanyLibraryDocument.query({ workspaceSlug, id })
      const saved = { ...document, content, workspaceSlug, expectedRevision: revision }
      await client.saveCompanyLibraryDocument.mutate(saved)
    }
    await save('Cards first.')
    await expect(approve(action)).rejects.toThrow('“Plan” changed since this plan was proposed')
    expect((await mission()).contractApprovedAt).toBeNull()
    await save(document.content)
    await approve(action)
  })

  it('changes once approved only by a change that is approved as well', async () => {
    const { client, workspaceSlug, plan, proposed, approve, task, use } =
      await initiative('locked@example.com')
    const taskId = await task({ title: 'Write letters' })
    const change = { summary: 'Sooner', edits: [{ op: 'update', taskId, fields: { title: 'Write cards' } }] }
    await expect(use('propose_plan_change', change)).rejects.toThrow(/not approved yet/)
    await approve(await proposed('propose_plan', await plan()))

    const edit = (fields: Record<string, unknown>) => use('save_task', { taskId, fields })
    for (const fields of [
      { title: 'x' },
      { acceptanceCriteria: 'None' },
      { archived: true },
      { owner: 'Me' },
    ])
      await expect(edit(fields)).rejects.toThrow(/part of an approved plan/)
    await expect(task({ title: 'Sneaked in', parentId: taskId })).rejects.toThrow(/part of an approved plan/)
    await edit({ status: 'done', completionSummary: 'Sent.' })

    const stale = await proposed('propose_plan_change', change)
    const document = { ...emptyWorkDocument(), title: 'Paper' }
    const { id: parentId } = await client.saveWorkItem.mutate({ workspaceSlug, document })
    const added = { op: 'create', fields: { title: 'Print them', dependencyIds: [taskId], parentId } }
    const larger = await proposed('propose_plan_change', {
      ...change,
      edits: [added, { op: 'update', taskId, fields: { title: 'Write postcards' } }],
    })
    expect(larger.payload.edits).toMatchObject([
      { op: 'create', title: 'Print them' },
      { changes: { title: { before: 'Write letters', after: 'Write postcards' } } },
    ])
    expect(larger.payload.titles).toEqual({ [taskId]: 'Write letters', [parentId]: 'Paper' })
    await approve(larger)
    // The first one was proposed for words that are gone.
    await expect(approve(stale)).rejects.toThrow(/changed since this was proposed/)
    await expect(edit({ title: 'x' })).rejects.toThrow(/part of an approved plan/)
  })
})

it('lists a Build that could not start again, with the reason', async () => {
  const { client, device, workspaceSlug, sessionId, plan, proposed, approve, queue, task, use } =
    await initiative('build@example.com')
  const taskId = await task({ title: 'Letters', description: 'Print them.' })
  await expect(use('propose_build', { taskId })).rejects.toThrow(/approved plan/)
  await approve(await proposed('propose_plan', await plan()))
  const action = await proposed('propose_build', { taskId })
  device.disconnect()
  await until(async () => (await client.getNativeRuntimes.query()).availability === 'offline')
  await expect(approve(action)).rejects.toThrow(/Open the Quorvane desktop app/)
  expect(await queue()).toMatchObject([
    { id: action.id, failure: expect.stringContaining('Open the Quorvane') },
  ])
  await connectDevice(client)
  await approve(action)
  expect(await client.listBuildSessions.query({ workspaceSlug })).toMatchObject([
    { title: 'Letters', initiative: { id: sessionId } },
  ])
})

it('asks for a reason with a request for changes, and passes it to the agent', async () => {
  const { client, device, plan, proposed, mission, queue, workspace, sessionId } =
    await initiative('revise@example.com')
  await until(() => device.turns.length)
  const action = await proposed('propose_plan', await plan())
  const revise = (reason?: string) =>
    client.decideAction.mutate({ actionId: action.id, decision: 'revise', reason })
  await expect(revise(' ')).rejects.toThrow('Say what should change.')
  const unread = async () => (await client.listNotifications.query({ workspaceId: workspace.id })).unreadCount
  const before = await unread()
  await revise('Half the letters')
  expect(await unread()).toBe(before - 1)
  expect(await queue()).toEqual([])
  const { decisions, stage } = await mission()
  expect(stage).toBe('Discovering')
  expect(decisions).toMatchObject([{ status: 'Revising', rejectionReason: 'Half the letters' }])
  // A stop hands back the founder's own words alone: what Quorvane has to say still reaches the agent.
  await client.steerMission.mutate({ sessionId, content: 'Blue ones' })
  expect((await mission()).queued.map(message => message.content)).toEqual(['Blue ones'])
  const { discarded } = await client.stopMission.mutate({ sessionId })
  expect(discarded.map(message => message.content)).toEqual(['Blue ones'])
  await client.steerMission.mutate({ sessionId, content: 'Go on' })
  await until(() => device.turns.length === 2)
  expect(device.turns[1]!.messages.map(message => message.content).slice(-2)).toEqual([
    expect.stringContaining('Half the letters'),
    'Go on',
  ])
})

it('lets the agent hear of a rejected rule with its next turn, and starts none for it', async () => {
  const { client, device, proposed, mission, sessionId } = await initiative('reject@example.com')
  await until(() => device.turns.length)
  const change = { slug: 'build-rules', archive: true, reason: 'Outdated' }
  const action = await proposed('propose_rule_change', change)
  const first = (await mission()).run!.id
  await client.answerRunnerWork.mutate({ executionId: first, outcome: { kind: 'completed' } })
  await client.decideAction.mutate({ actionId: action.id, decision: 'reject', reason: 'Too dear' })
  const { run, events, messages } = await mission()
  expect(run).toMatchObject({ id: first, status: 'Completed' })
  expect(events.filter(event => event.description === 'Too dear')).toHaveLength(1)
  expect(messages.map(message => message.content)).toEqual(['Open the season'])
  await client.steerMission.mutate({ sessionId, content: 'Try again' })
  await until(() => device.turns.length === 2)
  expect(device.turns[1]!.messages).toMatchObject([
    { from: 'quorvane', content: expect.stringMatching(/^Rejected: .*Too dear$/) },
    { from: 'founder', content: 'Try again' },
  ])
})

it('approves a design in exactly the version that was looked at', async () => {
  const { client, workspaceSlug, use, mission } = await initiative('design@example.com')
  const { jobId } = await use<{ jobId: string }>('request_design', { title: 'Poster', prompt: 'A poster' })
  await client.claimRunnerWork.mutate({ executionId: jobId, deviceId: 'mac' })
  const context = await client.getRunnerDesignJob.query({ jobId, executionId: jobId })
  expect(context).toMatchObject({ job: { title: 'Poster', prompt: 'A poster' }, previous: null })
  const result = {
    success: true as const,
    projectId: 'poster',
    summary: 'Blue',
    handoff: { checkpoint: 1, files: { 'a.tsx': { sha256: 'x' } } },
  }
  // The second delivery repeats one whose answer got lost.
  for (let sent = 0; sent < 2; sent++)
    await client.deliverRunnerDesign.mutate({ jobId, executionId: jobId, result })
  const queue = await client.listDecisionQueue.query({ workspaceSlug })
  const designs = queue.filter(row => row.kind === 'design')
  expect(designs).toHaveLength(1)
  const { artifactId, versionId, contentHash } = designs[0]!
  const version = { jobId, artifactId, versionId, contentHash }
  await expect(client.approveInitiativeDesign.mutate({ ...version, contentHash: 'other' })).rejects.toThrow(
    /newer version/,
  )
  await client.approveInitiativeDesign.mutate(version)
  const { links } = await mission()
  expect(links[0]).toMatchObject({ kind: 'design_request', ref: jobId, metadata: { status: 'approved' } })

  const next = await use<{ jobId: string }>('request_design', {
    title: 'Poster, larger',
    prompt: 'Larger',
    previousJobId: jobId,
  })
  await client.claimRunnerWork.mutate({ executionId: next.jobId, deviceId: 'mac' })
  const again = await client.getRunnerDesignJob.query({ jobId: next.jobId, executionId: next.jobId })
  expect(again.previous).toEqual(result.handoff)
})
