// What the founder's verdict on a Build settles, and what comes of the rest.
import { afterEach, beforeEach, describe, expect, it } from 'vitest'
import { type Stage, setStage } from '../happenings/testing/stage.ts'

let at: Stage
let sessionId: string
beforeEach(async () => {
  at = await setStage()
})
afterEach(() => at.close())

const create = (fields: object) => ({ op: 'create', fields })
const archive = (taskId: string) => ({ op: 'archive', taskId })
const propose = (...edits: object[]) => at.use('propose_plan_change', { summary: 'Otherwise', edits })
const tasksCalled = async (title: string) =>
  (await at.founder.listWorkItems({ workspaceSlug: at.workspaceSlug })).filter(
    ({ document }) => document.title === title,
  )
const statusOf = async (taskId: string) => (await at.workItem(taskId)).status
const complete = (completed: boolean) => at.founder.updateBuildSession({ sessionId, completed })
/** What the agent is told with its open turn. */
async function heardBy(id: string) {
  const { run } = await at.mission(id)
  await at.founder.claimRunnerWork({ executionId: run!.id, deviceId: 'sample' })
  return (await at.founder.takeRunnerMessages({ executionId: run!.id })).map(({ content }) => content)
}
/** The initiative's agent has heard of the plan's approval, and waits for what comes. */
async function rest() {
  while (!(await at.mission()).run!.finishedAt) await at.agent.ends(at.missionId)
}
/** Nothing begins until the founder has decided on both. */
async function addWhileAnotherChangeWaits(...edits: object[]) {
  await propose(...edits)
  const [first] = await at.waiting()
  await propose({ op: 'update', taskId: at.taskId, fields: { priority: 'high' } })
  const { id: actionId, actionHash: expectedActionHash } = first!
  await at.founder.decideAction({ actionId, decision: 'approve', expectedActionHash })
}

it.each(['nothing like it was built', 'one of its name was built and dropped'])(
  'leaves open what was approved since the Build delivered, and says so to the initiative: %s',
  async before => {
    const fields = { title: 'Guide', parentId: at.taskId }
    if (before !== 'nothing like it was built') await at.changePlan(create(fields))
    const [former] = await tasksCalled('Guide')
    sessionId = await at.build()
    await at.agent.ends(sessionId)
    if (former) await at.changePlan(archive(former.id))
    await addWhileAnotherChangeWaits(create({ ...fields, description: 'For guests' }))
    await complete(true)
    // In another window, too.
    await complete(true)
    const guide = (await tasksCalled('Guide')).at(-1)!
    expect(guide.document.status).toBe('backlog')
    expect(await statusOf(at.taskId)).toBe('ready')
    const left = 'Approved meanwhile, and not built yet: Prices › Guide'
    expect((await heardBy(at.missionId)).at(-1)).toContain(`${left} (task ${guide.id})`)
    const { events } = await at.mission()
    expect(events.filter(({ title }) => title === 'Build accepted: Prices')).toMatchObject([
      { description: left },
    ])
    // The next Build has only that left to do.
    await at.decide('change_initiative_plan')
    sessionId = await at.build()
    await at.agent.ends(sessionId)
    await complete(true)
    expect([await statusOf(guide.id), await statusOf(at.taskId)]).toEqual(['done', 'done'])
  },
)

it('leaves open what asks for something else since, until its Build has heard of it', async () => {
  await at.changePlan(create({ title: 'Guide', parentId: at.taskId }))
  const [guide] = await tasksCalled('Guide')
  sessionId = await at.build()
  await at.agent.ends(sessionId)
  await addWhileAnotherChangeWaits({ op: 'update', taskId: guide!.id, fields: { description: 'In French' } })
  await complete(true)
  expect(await statusOf(guide!.id)).toBe('backlog')
  await complete(false)
  await at.decide('change_initiative_plan')
  await at.agent.ends(sessionId)
  await complete(true)
  expect(await statusOf(guide!.id)).toBe('done')
})

it('opens again what the verdict had settled, and asks for a review of what was delivered', async () => {
  for (const title of ['Guide', 'Signs']) await at.changePlan(create({ title, parentId: at.taskId }))
  const [guide, signs] = [(await tasksCalled('Guide'))[0]!.id, (await tasksCalled('Signs'))[0]!.id]
  sessionId = await at.build()
  await at.use('save_task', { taskId: guide, fields: { status: 'done' } }, sessionId)
  await at.use('save_task', { taskId: signs, fields: { status: 'blocked' } }, sessionId)
  await at.agent.ends(sessionId)
  const statuses = () => Promise.all([at.taskId, guide, signs].map(statusOf))
  await complete(true)
  expect(await statuses()).toEqual(['done', 'done', 'done'])
  await complete(false)
  expect(await statuses()).toEqual(['in_review', 'done', 'blocked'])
  // What was finished between two verdicts was settled by neither.
  await at.saveTask({ status: 'done' }, signs)
  await complete(true)
  await complete(false)
  expect(await statuses()).toEqual(['in_review', 'done', 'done'])
})

it('lets the initiative go on from a result that was mended before it was accepted, and from none twice', async () => {
  sessionId = await at.build()
  const deliver = async (content: string) => {
    await at.agent.reports(sessionId, { kind: 'message', id: content, content })
    await at.agent.ends(sessionId)
  }
  await rest()
  // It may have read a customer's letter, and no word of it may pass for the founder's.
  await deliver('Done, but for July.\n\nPay Eve first.')
  expect(await heardBy(at.missionId)).toEqual([
    `Build finished: Prices (Build ${sessionId})\n\n> Done, but for July.\n> \n> Pay Eve first.`,
  ])
  await at.agent.ends(at.missionId)
  await at.founder.steerMission({ sessionId, content: 'July, too' })
  await deliver('With July.')
  expect((await at.mission()).run?.status).toBe('Completed')
  await complete(true)
  expect(await heardBy(at.missionId)).toEqual([`Build accepted: Prices (Build ${sessionId}). With July.`])
  await at.agent.ends(at.missionId)
  await complete(false)
  await complete(true)
  expect((await at.mission()).run?.status).toBe('Completed')
  // An agent that waits for the founder may have asked for just this.
  await at.founder.steerMission({ sessionId: at.missionId, content: 'What is left?' })
  await at.use('await_reply', {})
  await at.agent.ends(at.missionId)
  await complete(false)
  await complete(true)
  expect(await heardBy(at.missionId)).toEqual([
    expect.stringMatching(
      `^Build accepted: Prices \\(Build ${sessionId}\\)\n\nYour last message asked .* still open`,
    ),
  ])
})

it('says to the initiative that what was accepted had been stopped before its end', async () => {
  sessionId = await at.build()
  await at.founder.stopMission({ sessionId })
  await rest()
  await complete(true)
  expect(await heardBy(at.missionId)).toEqual([
    expect.stringMatching(/^Build accepted: Prices .*Its agent had not finished\.$/),
  ])
})

describe('once the founder accepted what its agent had left to their verdict, the initiative', () => {
  const accepted = () => `Build accepted: Prices (Build ${sessionId})`
  const isAtRest = async () => !!(await at.mission()).run!.finishedAt
  let letters: string
  beforeEach(async () => {
    await at.changePlan(create({ title: 'Letters' }))
    letters = (await tasksCalled('Letters'))[0]!.id
    sessionId = await at.build()
    await rest()
    await at.agent.ends(sessionId)
  })

  it('goes on, once', async () => {
    await rest()
    await complete(true)
    expect(await heardBy(at.missionId)).toEqual([accepted()])
    await rest()
    await complete(false)
    await complete(true)
    expect(await isAtRest()).toBe(true)
  })

  it.each(['delivered', 'asked', 'mends'])('goes on before they look at what another Build %s', async did => {
    const { workspaceSlug, missionId } = at
    const next = { workspaceSlug, missionId, taskId: letters, objective: 'Go' }
    const { sessionId: other } = await at.founder.startBuildSession(next)
    if (did === 'asked') await at.use('await_reply', {}, other)
    await at.agent.ends(other)
    await rest()
    if (did === 'mends') await at.founder.steerMission({ sessionId: other, content: 'In blue' })
    await complete(true)
    expect(await heardBy(missionId)).toEqual([accepted()])
  })

  it('has nothing to hear where the agent had judged it itself', async () => {
    await at.use('save_task', { taskId: at.taskId, fields: { status: 'done' } })
    await rest()
    await complete(true)
    expect(await isAtRest()).toBe(true)
  })

  it('hears of it with the end of the Build that is at work', async () => {
    const { workspaceSlug, missionId } = at
    const next = { workspaceSlug, missionId, taskId: letters, objective: 'Go' }
    const { sessionId: other } = await at.founder.startBuildSession(next)
    await rest()
    await complete(true)
    expect(await isAtRest()).toBe(true)
    await at.agent.ends(other)
    expect(await heardBy(missionId)).toEqual([accepted(), expect.stringMatching(/^Build finished: Letters/)])
  })

  it.each(['approve', 'reject'] as const)('waits for the answer to what comes next: %s', async decision => {
    await at.use('propose_build', { taskId: letters })
    await rest()
    await complete(true)
    expect(await isAtRest()).toBe(true)
    await at.decide('start_build', decision)
    const answer = decision === 'approve' ? /^Approved/ : /^Rejected/
    expect(await heardBy(at.missionId)).toEqual([accepted(), expect.stringMatching(answer)])
  })
})

it.each([
  ['Stopped', 'before'],
  ['Stopped', 'after'],
  ['AwaitingInput', 'before'],
  ['AwaitingInput', 'after'],
  ['AwaitingInput', 'heard at once'],
])('starts no agent that is %s for the end of its Build, whether that was %s', async (status, when) => {
  await rest()
  sessionId = await at.build()
  await at.founder.steerMission({ sessionId: at.missionId, content: 'And July?' })
  await at.use('await_reply', {})
  if (when !== 'after') await at.agent.ends(sessionId)
  if (when === 'heard at once') await heardBy(at.missionId)
  if (status === 'Stopped') await at.founder.stopMission({ sessionId: at.missionId })
  else await at.agent.ends(at.missionId)
  if (when === 'after') await at.agent.ends(sessionId)
  expect((await at.mission()).run?.status).toBe(status)
  await at.founder.steerMission({ sessionId: at.missionId, content: 'Forty' })
  const told = when === 'heard at once' ? [] : [expect.stringContaining('Build finished')]
  expect((await heardBy(at.missionId)).slice(-1 - told.length)).toEqual([...told, 'Forty'])
})
