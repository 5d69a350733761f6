// A day among records of one name, one of which is renamed in the middle: what happens to one reaches no other.
import { randomUUID } from 'node:crypto'
import { afterEach, beforeEach, expect, it } from 'vitest'
import { beginDueRuns } from './automations/begin-due-runs.ts'
import { receiveCase } from './cases/receive-case.ts'
import { type Stage, setStage } from './happenings/testing/stage.ts'

let at: Stage
let own: { workspaceSlug: string }
beforeEach(async () => {
  at = await setStage()
  own = { workspaceSlug: at.workspaceSlug }
})
afterEach(() => at.close())

async function heardBy(sessionId: string) {
  const { run } = await at.mission(sessionId)
  const { turn } = await at.founder.claimRunnerWork({ executionId: run!.id, deviceId: 'sample' })
  return turn!.messages.map(({ content }) => content)
}
const ask = (content: string) => at.founder.steerMission({ sessionId: at.missionId, content })
/** The initiative's agent has nothing left to hear. */
async function rest() {
  while (!(await at.mission()).run!.finishedAt) await at.agent.ends(at.missionId)
}

it('builds, rewords and settles one of two tasks that are called the same', async () => {
  await at.changePlan({ op: 'create', fields: { title: 'Prices' } })
  const items = await at.founder.listWorkItems(own)
  const other = items.find(({ id, document }) => id !== at.taskId && document.title === 'Prices')!.id
  const start = async (taskId: string) => {
    const { missionId } = at
    return (await at.founder.startBuildSession({ ...own, missionId, taskId, objective: 'Go' })).sessionId
  }
  const [first, second] = [await start(at.taskId), await start(other)]
  for (const build of [first, second]) await at.agent.ends(build)
  await rest()

  await ask('Call the second one otherwise')
  await at.changePlan({ op: 'update', taskId: other, fields: { title: 'Fares' } })
  expect(await heardBy(second)).toEqual([`Task changed: Fares (task ${other}). Fares`])
  expect((await at.mission(first)).run?.status).toBe('Completed')
  await at.agent.ends(second)
  await rest()

  await at.founder.updateBuildSession({ sessionId: second, completed: true })
  expect((await at.workItem(other)).status).toBe('done')
  expect((await at.workItem(at.taskId)).status).toBe('in_review')
  const titles = [await at.mission(first), await at.mission(second)].map(({ title }) => title)
  expect(titles).toEqual(['Prices', 'Fares'])
})

it('draws one of two designs again that are called the same, and tells of the other that it failed', async () => {
  const request = async () =>
    (await at.use<{ jobId: string }>('request_design', { title: 'Board', prompt: 'x' })).jobId
  const [first, second] = [await request(), await request()]
  await rest()
  for (const executionId of [first, second]) {
    await at.agent.begins(executionId)
    await at.founder.answerRunnerWork({ executionId, outcome: { kind: 'failed', message: 'No tool.' } })
  }
  await at.founder.retryInitiativeDesign({ jobId: first })
  await ask('And now?')
  expect(await heardBy(at.missionId)).toEqual([
    `Design failed: Board (design ${second}). No tool.`,
    'And now?',
  ])
})

it('looks after two customers of one name who write the same of two products in folders of one name', async () => {
  const folders = ['/code/shop/web', '/code/club/web']
  await at.founder.startWorkspaceSetup({ ...own, workingDirectories: folders })
  const report = async (workingDirectory: string) => {
    const { store } = at.services
    const caseId = store.write(touch =>
      receiveCase(store, touch, at.workspace.id, {
        title: 'Paid twice',
        customerRef: 'Åsa',
        topic: 'Payments',
        messages: [{ author: 'customer', content: 'Paid twice', at: '2026-03-01T00:00:00Z' }],
      }),
    )
    return { caseId, ...(await look(caseId, { workingDirectory })) }
  }
  async function look(caseId: string, work: object) {
    const investigation = async () => (await at.founder.getCase({ caseId })).investigation
    // The agent looks by itself into what is new.
    if ((await investigation())?.status !== 'queued') await at.founder.investigateCase({ ...own, caseId })
    beginDueRuns(at.services.store)
    const executionId = (await investigation())!.href!.split('/').at(-1)!
    await at.founder.claimRunnerWork({ executionId, deviceId: 'sample' })
    await at.founder.callRunnerTool({
      executionId,
      callId: randomUUID(),
      name: 'report_case',
      input: {
        summary: 'Both booked at once.',
        nextStep: 'Fix the lock.',
        disposition: 'needs_work',
        verification: { status: 'verified' },
        diagnosis: 'verified_bug',
        productWork: { title: 'Double payment', description: 'x', acceptanceCriteria: 'y', ...work },
      },
    })
    await at.founder.answerRunnerWork({ executionId, outcome: { kind: 'completed' } })
    const { triage } = await at.founder.getCase({ caseId })
    return { workItemId: triage!.groups![0]!.productWorkItem!.id }
  }
  const [shop, club] = [await report(folders[0]!), await report(folders[1]!)]
  const proposed = async () =>
    (await at.waiting()).map(({ payload }) => {
      const { workItemId, title, workingDirectory } = payload as Record<string, string>
      return [workItemId, title, workingDirectory]
    })
  expect(await proposed()).toEqual([
    [shop.workItemId, 'Double payment', folders[0]],
    [club.workItemId, 'Double payment', folders[1]],
  ])

  await at.saveTask({ title: 'Club fees paid twice' }, club.workItemId)
  expect(await look(club.caseId, { workItemId: club.workItemId })).toEqual({ workItemId: club.workItemId })
  expect(await proposed()).toEqual([
    [shop.workItemId, 'Double payment', folders[0]],
    [club.workItemId, 'Club fees paid twice', folders[1]],
  ])
})
