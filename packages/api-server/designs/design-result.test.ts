import { afterAll, beforeAll, expect, it } from 'vitest'
import { calls } from '../sample/sample-agent.ts'
import { type FounderAtWork, founderAtWork } from '../testing/founder-at-work.ts'

let at: FounderAtWork
beforeAll(async () => {
  at = await founderAtWork()
})
afterAll(() => at.close())

async function designed(handoff: Record<string, unknown>) {
  const { sessionId } = await at.founder.startMission({ workspaceSlug: at.workspaceSlug, objective: 'x' })
  const [{ jobId }] = (await at.agent.reports(
    sessionId,
    calls('request_design', { title: 'Board', prompt: 'x' }),
  )) as [{ jobId: string }]
  await at.founder.claimRunnerWork({ executionId: jobId, deviceId: 'sample' })
  await at.founder.deliverRunnerDesign({
    jobId,
    executionId: jobId,
    result: { success: true, projectId: 'set-1', summary: 'x', handoff: { checkpoint: 2, ...handoff } },
  })
  return { workspaceSlug: at.workspaceSlug, jobId, sessionId }
}

const webp = (screenId: string, dataBase64: string) => ({ screenId, mimeType: 'image/webp', dataBase64 })

it('shows the rendered screens in their order, dark ones where there are any', async () => {
  const design = await designed({
    screens: [
      { id: 'b', name: 'Second', width: 390, height: 844 },
      { id: 'a', name: 'First' },
      { id: 'c', name: 'Never rendered' },
    ],
    screenshots: [webp('a', 'AA'), webp('b', 'BB')],
    screenshotsDark: [webp('b', 'DD')],
  })
  expect(await at.founder.getInitiativeDesignScreens(design)).toEqual([
    { id: 'b', name: 'Second', image: 'BB', imageDark: 'DD', width: 390, height: 844 },
    { id: 'a', name: 'First', image: 'AA', imageDark: null, width: null, height: null },
  ])
})

it('gives the studio the source without the pictures, and shows nothing of a hand-off without any', async () => {
  const source = { projectId: 'set-1', files: { 'a.tsx': { sha256: 'x' } }, sourceBundle: '{}', screens: [] }
  const design = await designed({ ...source, screenshots: 'none' })
  expect(await at.founder.getInitiativeDesignScreens(design)).toEqual([])
  expect(await at.founder.getInitiativeDesignSource(design)).toEqual({
    ...source,
    checkpoint: 2,
    title: 'Board',
  })
})

it('tells once that the studio’s own designer asks', async () => {
  const workspaceId = at.workspace.id
  const told = { workspaceId, outcome: 'asks' as const, projectId: 'set-1', requestId: 'turn-1' }
  await at.founder.tellOfDesignTurn(told)
  await at.founder.tellOfDesignTurn(told)
  const { items } = await at.founder.listNotifications({ workspaceId })
  expect(items.filter(({ route }) => route === '/design?project=set-1')).toMatchObject([
    { kind: 'prompt_pending', title: 'The designer has a question', readAt: null },
  ])
})

it('lists the newest design first on the board', async () => {
  const [row] = await at.founder.listMissionBoard({ workspaceSlug: at.workspaceSlug })
  expect(row?.designJobs).toMatchObject([{ title: 'Board', status: 'review', summary: 'x' }])
})

it('lists the newest result of each initiative', async () => {
  const { jobId, sessionId } = await designed({})
  const designs = await at.founder.listWorkspaceDesigns({ workspaceSlug: at.workspaceSlug })
  expect(designs).toHaveLength(3)
  expect(designs[0]).toEqual({
    jobId,
    title: 'Board',
    projectId: 'set-1',
    checkpoint: 2,
    initiativeId: sessionId,
  })
})

it('holds an initiative to its design until a newer one is asked for, or it is released', async () => {
  const { workspaceSlug, jobId, sessionId } = await designed({})
  const goesByIt = async () => {
    const designs = await at.founder.listWorkspaceDesigns({ workspaceSlug })
    return designs.find(one => one.jobId === jobId)!.initiativeId === sessionId
  }
  const ask = calls('request_design', { title: 'Board', prompt: 'Bluer', previousJobId: jobId })
  const [newer] = (await at.agent.reports(sessionId, ask)) as [{ jobId: string }]
  expect(await goesByIt()).toBe(false)
  await at.agent.begins(newer.jobId)
  expect(await goesByIt()).toBe(false)
  const outcome = { kind: 'failed', message: 'Your plan is used up.' } as const
  await at.founder.answerRunnerWork({ executionId: newer.jobId, outcome })
  expect(await goesByIt()).toBe(true)
  const { store } = at.services
  store.write(() => store.run(`UPDATE conversations SET stage = 'Verifying' WHERE id = ?`, sessionId))
  await at.founder.markInitiativeReleased({ missionId: sessionId })
  expect(await goesByIt()).toBe(false)
})

it('lets only the newest design of an initiative wait for the founder', async () => {
  const { workspaceSlug, jobId } = await designed({})
  const inQueue = async () => {
    const queue = await at.founder.listDecisionQueue({ workspaceSlug })
    return queue.flatMap(row => (row.kind === 'design' && row.jobId === jobId ? [row] : []))
  }
  const isNews = async () => {
    const { items } = await at.founder.listNotifications({ workspaceId: at.workspace.id })
    return items.find(item => item.route.endsWith(jobId))!.readAt === null
  }
  const [waiting] = await inQueue()
  expect(await isNews()).toBe(true)
  const ask = calls('request_design', { title: 'Other board', prompt: 'x' })
  const [answer] = await at.agent.reports(waiting!.missionId, ask)
  expect(answer).toMatchObject({ note: expect.stringContaining('“Board”') })
  expect(await inQueue()).toEqual([])
  expect(await isNews()).toBe(false)
  const sessionId = waiting!.missionId
  await at.agent.ends(sessionId)
  await at.founder.steerMission({ sessionId, content: 'And now?' })
  const { run } = await at.founder.getMission({ sessionId })
  const { turn } = await at.founder.claimRunnerWork({ executionId: run!.id, deviceId: 'sample' })
  expect(turn!.situation).toContain(`Board (${jobId}): replaced`)
})

it('tells of a design that failed, and asks for it again when the founder wants that', async () => {
  const { workspaceSlug } = at
  const { sessionId } = await at.founder.startMission({ workspaceSlug, objective: 'x' })
  const [{ jobId }] = (await at.agent.reports(
    sessionId,
    calls('request_design', { title: 'Board', prompt: 'x' }),
  )) as [{ jobId: string }]
  await at.agent.ends(sessionId)
  await at.agent.begins(jobId)
  const outcome = { kind: 'failed' as const, message: 'Your plan is used up.' }
  await at.founder.answerRunnerWork({ executionId: jobId, outcome })
  const { run } = await at.founder
    .steerMission({ sessionId, content: 'And now?' })
    .then(async () => at.founder.getMission({ sessionId }))
  const { turn } = await at.founder.claimRunnerWork({ executionId: run!.id, deviceId: 'sample' })
  expect(turn!.messages.map(({ content }) => content)).toEqual([
    `Design failed: Board (design ${jobId}). Your plan is used up.`,
    'And now?',
  ])

  const status = async () =>
    (await at.founder.getMission({ sessionId })).links.find(link => link.ref === jobId)?.metadata
  expect(await status()).toMatchObject({ status: 'failed' })
  await at.founder.retryInitiativeDesign({ jobId })
  expect(await status()).toMatchObject({ status: 'queued', summary: null })
  await expect(at.founder.retryInitiativeDesign({ jobId })).rejects.toThrow('taken up again already')
  await at.agent.begins(jobId)
})

it('serves agents no secret that an older hand-off brought along', async () => {
  const files = ['config/secrets.js', 'design-tokens.json'].map(
    file => `references/repositories/shop/${file}`,
  )
  const sourceBundle = JSON.stringify(Object.fromEntries(files.map(file => [file, btoa('sk_live')])))
  const { jobId: designId } = await designed({ sourceBundle })
  const { sessionId } = await at.founder.startMission({ workspaceSlug: at.workspaceSlug, objective: 'x' })
  const read = (file: string) => at.agent.reports(sessionId, calls('read_design', { designId, file }))
  await expect(read(files[0]!)).rejects.toThrow('stays closed')
  expect(JSON.stringify(await read(files[1]!))).toContain('sk_live')
})

/** Asks for a design in a turn that is under way, and takes it up as a device does. */
async function begun(sessionId: string, title: string, previousJobId?: string) {
  const [asked] = await at.agent.reports(
    sessionId,
    calls('request_design', { title, prompt: 'x', previousJobId }),
  )
  const { jobId } = asked as { jobId: string }
  await at.agent.begins(jobId)
  return jobId
}
const fail = (executionId: string) =>
  at.founder.answerRunnerWork({ executionId, outcome: { kind: 'failed', message: 'Ask for it again.' } })

it('gives a follow-up the nearest hand-off, however many requests failed since', async () => {
  const { sessionId } = await at.founder.startMission({ workspaceSlug: at.workspaceSlug, objective: 'x' })
  let jobId: string | undefined
  for (const projectId of ['older', 'nearest', null, null]) {
    jobId = await begun(sessionId, 'Board', jobId)
    if (!projectId) await fail(jobId)
    else {
      const result = {
        success: true as const,
        projectId,
        summary: 'x',
        handoff: { checkpoint: 1, projectId },
      }
      await at.founder.deliverRunnerDesign({ jobId, executionId: jobId, result })
    }
  }
  const last = await begun(sessionId, 'Board', jobId)
  expect(await at.founder.getRunnerDesignJob({ jobId: last, executionId: last })).toMatchObject({
    previous: { projectId: 'nearest' },
    previousJobId: jobId,
    previousFailed: true,
  })
})

it('lets the founder approve a design that was tried again after another was made', async () => {
  const { workspaceSlug } = at
  const { sessionId } = await at.founder.startMission({ workspaceSlug, objective: 'x' })
  const board = await begun(sessionId, 'Board')
  await fail(board)
  const [map] = (await at.agent.reports(
    sessionId,
    calls('request_design', { title: 'Map', prompt: 'x' }),
  )) as [{ jobId: string }]
  await at.agent.designs(map.jobId, 'set-map', 'x')
  await at.founder.retryInitiativeDesign({ jobId: board })
  await at.agent.designs(board, 'set-board', 'x')
  const queue = await at.founder.listDecisionQueue({ workspaceSlug })
  expect(queue.filter(row => row.kind === 'design' && row.missionId === sessionId)).toMatchObject([
    { jobId: board },
  ])
  const { links } = await at.founder.getMission({ sessionId })
  expect(links.map(({ ref }) => ref)).toEqual([board, map.jobId])
})

it('spares the agent the failure of a design that the founder tried again', async () => {
  const { sessionId } = await at.founder.startMission({ workspaceSlug: at.workspaceSlug, objective: 'x' })
  const jobs = [await begun(sessionId, 'Board'), await begun(sessionId, 'Map')]
  await at.agent.ends(sessionId)
  for (const jobId of jobs) await fail(jobId)
  await at.founder.retryInitiativeDesign({ jobId: jobs[0]! })
  await at.founder.steerMission({ sessionId, content: 'And now?' })
  const { run } = await at.founder.getMission({ sessionId })
  const { turn } = await at.founder.claimRunnerWork({ executionId: run!.id, deviceId: 'sample' })
  expect(turn!.messages.map(({ content }) => content)).toEqual([
    `Design failed: Map (design ${jobs[1]}). Ask for it again.`,
    'And now?',
  ])
})

it('lets a device that comes back say nothing of a design that another one draws by now', async () => {
  const { founder, agent, workspaceSlug } = at
  const { sessionId } = await founder.startMission({ workspaceSlug, objective: 'x' })
  const [{ jobId }] = (await agent.reports(
    sessionId,
    calls('request_design', { title: 'Board', prompt: 'x' }),
  )) as [{ jobId: string }]
  const take = async (deviceId: string) =>
    (await founder.claimRunnerWork({ executionId: jobId, deviceId })).design!.attemptId
  const gone = { kind: 'failed', message: 'Asleep.' } as const
  const deliver = (executionId: string, projectId: string) => {
    const result = { success: true as const, projectId, summary: 'x', handoff: { checkpoint: 1, projectId } }
    return founder.deliverRunnerDesign({ jobId, executionId, result })
  }
  const before = await take('laptop')
  await founder.answerRunnerWork({ executionId: jobId, outcome: gone })
  await founder.retryInitiativeDesign({ jobId })
  const now = await take('desktop')
  await founder.answerRunnerWork({ executionId: jobId, outcome: gone, deviceId: 'laptop' })
  await expect(deliver(before, 'of the laptop')).rejects.toThrow('no longer being worked on')
  await deliver(now, 'of the desktop')
  const { links } = await founder.getMission({ sessionId })
  expect(links[0]?.metadata).toMatchObject({ status: 'review', projectId: 'of the desktop' })
})
