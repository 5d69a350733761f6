import { afterAll, beforeAll, describe, expect, it } from 'vitest'
import {
  type Client,
  connectDevice,
  startTestServer,
  type TestServer,
  until,
} from '../testing/test-server.ts'
import { actionHash } from './action-hash.ts'
import type { ActionRecord } from './records.ts'

let server: TestServer
let client: Client
let workspaceSlug: string
let workspaceId: string
let sessionId: string
let executionId: string

beforeAll(async () => {
  server = await startTestServer()
  const founder = await server.founder('ada@example.com')
  ;({ client, workspaceSlug } = founder)
  workspaceId = founder.workspace.id
  await connectDevice(client)
  ;({ sessionId } = await client.startMission.mutate({ workspaceSlug, objective: 'Open the season' }))
  executionId = (await client.getMission.query({ sessionId })).run!.id
})
afterAll(() => server.close())

let calls = 0
const call = async (name: string, input: Record<string, unknown>) =>
  (await client.callRunnerTool.mutate({ executionId, callId: `call-${calls++}`, name, input })).answer

async function propose(type: string, payload: Record<string, unknown>): Promise<ActionRecord> {
  const made = (await call('propose_action', { type, risk: 'Write', payload })) as { actionId: string }
  const queue = await client.listDecisionQueue.query({ workspaceSlug })
  return queue.find(row => row.kind === 'action' && row.id === made.actionId) as ActionRecord
}
const isQueued = async (id: string) =>
  (await client.listDecisionQueue.query({ workspaceSlug })).some(
    row => row.kind === 'action' && row.id === id,
  )

it('hashes a payload by its content, not by the order of its keys', () => {
  // Approvals in flight and stored hashes outlive a release, so the value itself is pinned.
  const hash = 'e743b072f3026acaf46c4b6c3757c14718c11f58222f87358f43e8877c41710a'
  expect(actionHash({ b: [1, { d: null, c: 'é' }], a: true })).toBe(
    actionHash({ a: true, b: [1, { c: 'é', d: null }] }),
  )
  expect(actionHash({ b: [1, { d: null, c: 'é' }], a: true })).toBe(hash)
})

describe('approving', () => {
  const contract = { target: 'Ten bookings', closeCondition: 'By May' }

  it('takes only the payload that was on screen, and only once', async () => {
    const action = await propose('approve_initiative_plan', { contract })
    const approve = (expectedActionHash?: string) =>
      client.decideAction.mutate({ actionId: action.id, decision: 'approve', expectedActionHash })
    await expect(approve()).rejects.toThrow(/changed since you opened it/)
    await expect(approve('0'.repeat(64))).rejects.toThrow(/changed since you opened it/)
    expect(await isQueued(action.id)).toBe(true)
    await approve(action.actionHash)
    expect(await isQueued(action.id)).toBe(false)
    await expect(approve(action.actionHash)).rejects.toThrow('This was already decided.')
    expect(await client.getMission.query({ sessionId })).toMatchObject({ stage: 'Executing', contract })
  })

  it('changes the plan whole, or not at all when a task moved on', async () => {
    const task = (await call('save_task', { fields: { title: 'Write letters' } })) as { taskId: string }
    const edit = (before: string, after: string) => ({
      edits: [
        { op: 'create', title: 'Print them' },
        { op: 'update', recordId: task.taskId, changes: { title: { before, after } } },
      ],
    })
    const tasks = async () => (await client.listMissionBoard.query({ workspaceSlug }))[0]!.tasks?.total
    const stale = await propose('change_initiative_plan', edit('Write a letter', 'Write cards'))
    const approve = ({ id, actionHash }: ActionRecord) =>
      client.decideAction.mutate({ actionId: id, decision: 'approve', expectedActionHash: actionHash })
    await expect(approve(stale)).rejects.toThrow(/changed since this was proposed/)
    expect(await tasks()).toBe(1)
    expect(await isQueued(stale.id)).toBe(true)
    await approve(await propose('change_initiative_plan', edit('Write letters', 'Write cards')))
    expect(await tasks()).toBe(2)
  })

  it('refuses what the server cannot carry out, and keeps it in the queue', async () => {
    const action = await propose('publish_social_post', { intent: { text: 'Ahoy' } })
    expect(action.executionEnabled).toBe(false)
    await expect(
      client.decideAction.mutate({
        actionId: action.id,
        decision: 'approve',
        expectedActionHash: action.actionHash,
      }),
    ).rejects.toThrow(/cannot carry out/)
    expect(await isQueued(action.id)).toBe(true)
    const unread = async () => (await client.listNotifications.query({ workspaceId })).unreadCount
    const before = await unread()
    await client.decideAction.mutate({ actionId: action.id, decision: 'reject' })
    expect(await isQueued(action.id)).toBe(false)
    expect(await unread()).toBe(before - 1)
  })

  it('lists a Build that could not start again, with the reason', async () => {
    const { client, workspaceSlug } = await server.founder('alone@example.com')
    const device = await connectDevice(client)
    const { sessionId } = await client.startMission.mutate({ workspaceSlug, objective: 'Letters' })
    await client.callRunnerTool.mutate({
      executionId: (await client.getMission.query({ sessionId })).run!.id,
      callId: 'propose',
      name: 'propose_action',
      input: { type: 'start_build', risk: 'Write', payload: { title: 'Letters' } },
    })
    device.disconnect()
    await until(async () => (await client.getNativeRuntimes.query()).availability === 'offline')
    const [action] = (await client.listDecisionQueue.query({ workspaceSlug })) as [ActionRecord]
    const approve = () =>
      client.decideAction.mutate({
        actionId: action.id,
        decision: 'approve',
        expectedActionHash: action.actionHash,
      })
    await expect(approve()).rejects.toThrow(/Open the Quorvane desktop app/)
    const [again] = (await client.listDecisionQueue.query({ workspaceSlug })) as [ActionRecord]
    expect(again).toMatchObject({ id: action.id, failure: expect.stringContaining('Open the Quorvane') })
    await connectDevice(client)
    await approve()
    expect(await client.listBuildSessions.query({ workspaceSlug })).toMatchObject([
      { title: 'Letters', initiative: { id: sessionId } },
    ])
  })
})

it('asks for a reason with a request for changes, and passes it to the agent', async () => {
  const action = await propose('run_ad', { intent: { op: 'boost' } })
  const revise = (reason?: string) =>
    client.decideAction.mutate({ actionId: action.id, decision: 'revise', reason })
  await expect(revise(' ')).rejects.toThrow('Say what should change.')
  await revise('Half the budget')
  const mission = await client.getMission.query({ sessionId })
  expect(mission.decisions.find(one => one.id === action.id)).toMatchObject({
    status: 'Revising',
    rejectionReason: 'Half the budget',
  })
  expect(mission.queued.at(-1)?.content).toContain('Half the budget')
})

describe('a design', () => {
  it('is approved in exactly the version that was looked at', async () => {
    const asked = await call('request_design', { title: 'Poster', prompt: 'A poster' })
    const { jobId } = asked as { jobId: string }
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
    const { links } = await client.getMission.query({ sessionId })
    expect(links[0]).toMatchObject({ kind: 'design_request', ref: jobId, metadata: { status: 'approved' } })

    const next = (await call('request_design', {
      title: 'Poster, larger',
      prompt: 'Larger',
      previousJobId: jobId,
    })) as { jobId: string }
    await client.claimRunnerWork.mutate({ executionId: next.jobId, deviceId: 'mac' })
    const again = await client.getRunnerDesignJob.query({ jobId: next.jobId, executionId: next.jobId })
    expect(again.previous).toEqual(result.handoff)
  })
})
