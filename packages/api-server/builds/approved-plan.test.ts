// What an approved plan lets be built, and what becomes of its Builds.
import { emptyWorkDocument, type WorkDocument } from '@quorvane/operating-contracts'
import { afterEach, beforeEach, describe, expect, it } from 'vitest'
import { companySituation } from '../automations/situation/company-situation.ts'
import { conversationById } from '../conversations/conversation.ts'
import { addLink } from '../conversations/links.ts'
import { initiativeSituation } from '../initiatives/situation.ts'
import { approvedDesign } from '../sample/approved-design.ts'
import { calls } from '../sample/sample-agent.ts'
import { says } from '../sample/scene.ts'
import { type FounderAtWork, founderAtWork } from '../testing/founder-at-work.ts'
import { measureOf, observationOfMeasures } from '../testing/observation-config.ts'
import type { InitiativeBuild } from './records.ts'

let at: FounderAtWork
let missionId: string
let plan: string
let prices: string
let winter: string
let letters: string
let unseen: string

const mission = (sessionId = missionId) => at.founder.getMission({ sessionId })
async function use<Answer>(name: string, input: Record<string, unknown>, sessionId = missionId) {
  return (await at.agent.reports(sessionId, calls(name, input)))[0] as Answer
}
const task = async (fields: object) => (await use<{ taskId: string }>('save_task', { fields })).taskId
const waiting = async () => {
  const queue = await at.founder.listDecisionQueue({ workspaceSlug: at.workspaceSlug })
  return queue.flatMap(row => (row.kind === 'action' ? [row] : []))
}
async function decide(type: string, decision: 'approve' | 'revise' | 'reject', reason?: string) {
  const { id, actionHash } = (await waiting()).find(row => row.type === type)!
  await at.founder.decideAction({ actionId: id, decision, reason, expectedActionHash: actionHash })
}
const approve = (type: string) => decide(type, 'approve')
async function changePlan(...edits: object[]) {
  await use('propose_plan_change', { summary: 'Otherwise', edits })
  await approve('change_initiative_plan')
}
async function saveItem(recordId: string, fields: Partial<WorkDocument>) {
  const { workspaceSlug } = at
  const { document } = (await at.founder.getWorkItem({ workspaceSlug, recordId }))!
  const saved = { recordId, expectedRevision: document.revision, document: { ...document, ...fields } }
  await at.founder.saveWorkItem({ workspaceSlug, ...saved })
}
const archive = (taskId: string) => ({ op: 'archive', taskId })
const update = (taskId: string, fields: object) => ({ op: 'update', taskId, fields })
const setStatus = (id: string, status: 'done' | 'cancelled') => saveItem(id, { status })
const build = async (taskId: string) => {
  const { workspaceSlug } = at
  return (await at.founder.startBuildSession({ workspaceSlug, objective: 'Go', missionId, taskId })).sessionId
}
const inMission = async (sessionId: string) => (await mission()).builds.find(one => one.id === sessionId)!
/** What the agent of the conversation is told with its open turn. */
async function turnOf(sessionId: string) {
  const { run } = await mission(sessionId)
  return (await at.founder.claimRunnerWork({ executionId: run!.id, deviceId: 'sample' })).turn!
}
const situation = async (sessionId: string) => (await turnOf(sessionId)).situation
const heardBy = async (sessionId: string) => (await turnOf(sessionId)).messages.map(({ content }) => content)

/** An approved plan of two tasks, the second after the first; one subtask was put away before. */
beforeEach(async () => {
  at = await founderAtWork()
  const { workspaceSlug } = at
  missionId = (await at.founder.startMission({ workspaceSlug, objective: 'Open the season' })).sessionId
  prices = await task({ title: 'Prices' })
  winter = await task({ title: 'Winter prices', parentId: prices })
  unseen = await task({ title: 'Unseen', parentId: prices, archived: true })
  letters = await task({ title: 'Letters', dependencyIds: [prices] })
  const document = { title: 'Season', type: 'plan', content: 'As approved' }
  plan = (await use<{ artifactId: string }>('save_document', document)).artifactId
  await use('propose_plan', { target: 'Ten bookings', closeCondition: 'By May', plan })
  await approve('approve_initiative_plan')
})
afterEach(() => at.close())

it('tells a Build the approved tasks alone, and lets none be slipped in', async () => {
  const sessionId = await build(prices)
  const told = await situation(sessionId)
  expect(told).toContain('Winter prices')
  expect(told).not.toContain('Unseen')
  expect(await inMission(sessionId)).toMatchObject({ total: 2 })
  const rewritten = { taskId: unseen, fields: { archived: false, description: 'Something else' } }
  await expect(use('save_task', rewritten)).rejects.toThrow('part of an approved plan')
})

it('hands out the plan’s documents as they were approved, whatever is written into them since', async () => {
  await use('save_document', { artifactId: plan, title: 'Season', content: 'Rewritten' })
  const sessionId = await build(prices)
  const read = await use<{ versionId: string }>('read_document', { artifactId: plan }, sessionId)
  expect(read).toMatchObject({ content: 'As approved' })
  const ours = { artifactId: plan, versionId: read.versionId, title: 'Season', content: 'Ours' }
  await expect(use('save_document', ours, sessionId)).rejects.toThrow('a document of your own')
  expect(await use('read_document', { artifactId: plan })).toMatchObject({ content: 'Rewritten' })
  const { jobId } = await use<{ jobId: string }>('request_design', { title: 'Sign', prompt: 'x' })
  await at.founder.claimRunnerWork({ executionId: jobId, deviceId: 'sample' })
  const { initiativeContext } = await at.founder.getRunnerDesignJob({ jobId, executionId: jobId })
  expect(initiativeContext?.workspaceContext).toContain('As approved')
  expect(initiativeContext?.workspaceContext).not.toContain('Rewritten')
})

const against = async (sessionId: string) => (await at.founder.getBuildSession({ sessionId }))?.design?.title

it('builds against the approved design, and keeps the one that it began with', async () => {
  const [begun, waiting] = [await build(prices), await build(letters)]
  const sign = await approvedDesign(at, missionId, 'Sign')
  expect([await against(begun), await against(waiting)]).toEqual(['Sign', 'Sign'])
  expect(await situation(begun)).toContain(`“Sign” (design ${sign.jobId}). Nobody chose it for this Build`)
  const letter = await approvedDesign(at, missionId, 'Letter')
  expect([await against(begun), await against(waiting)]).toEqual(['Sign', undefined])
  expect(await situation(missionId)).toContain(`Sign (${sign.jobId}): approved`)
  const { workspaceSlug } = at
  await at.founder.updateBuildSession({ sessionId: begun, completed: true })
  // Which of them the words mean is the agent's to read.
  const objective = `As in design ${sign.jobId}; leave design ${letter.jobId} as it is`
  const named = { workspaceSlug, objective, missionId, taskId: prices }
  expect(await against((await at.founder.startBuildSession(named)).sessionId)).toBeUndefined()
})

it('builds against the design that its proposal names, whatever is approved before it begins', async () => {
  const { jobId: unseen } = await use<{ jobId: string }>('request_design', { title: 'Draft', prompt: 'x' })
  await expect(use('propose_build', { taskId: letters, designId: unseen })).rejects.toThrow('has approved')
  const letter = await approvedDesign(at, missionId, 'Letter')
  const sign = await approvedDesign(at, missionId, 'Sign')
  await use('propose_build', { taskId: letters, designId: letter.jobId })
  await approve('start_build')
  await approvedDesign(at, missionId, 'Map')
  await setStatus(prices, 'done')
  const { id } = (await mission()).builds[0]!
  expect(await against(id)).toBe('Letter')
  const told = await situation(id)
  expect(told).toContain(`The founder approved “Letter” (design ${letter.jobId})`)
  expect(told).toContain(`- “Sign” (design ${sign.jobId})`)
})

it('builds against what a design was corrected to before it begins', async () => {
  const letter = await approvedDesign(at, missionId, 'Letter')
  const onlyOne = await build(prices)
  expect(await against(onlyOne)).toBe('Letter')
  const second = await approvedDesign(at, missionId, 'Second letter', letter.jobId)
  expect(await against(onlyOne)).toBe('Letter')
  await approvedDesign(at, missionId, 'Sign')
  await use('propose_build', { taskId: letters, designId: letter.jobId })
  await approve('start_build')
  const named = (await mission()).builds.find(({ status }) => status === 'WAITING')!.id
  expect(await against(named)).toBe('Second letter')
  await approvedDesign(at, missionId, 'Third letter', second.jobId)
  expect(await against(named)).toBe('Third letter')
})

it('tells a Build that has begun how its own design was corrected, at once while it works', async () => {
  const letter = await approvedDesign(at, missionId, 'Letter')
  const begun = await build(prices)
  await turnOf(begun)
  await approvedDesign(at, missionId, 'Sign')
  const second = await approvedDesign(at, missionId, 'Second letter', letter.jobId)
  const { run } = await mission(begun)
  const told = await at.founder.takeRunnerMessages({ executionId: run!.id })
  expect(told.map(({ content }) => content).slice(1)).toEqual([
    `Design corrected: Second letter (design ${second.jobId}). From now on, go by this one.`,
  ])
  await at.agent.ends(begun)
  const third = await approvedDesign(at, missionId, 'Third letter', second.jobId)
  expect(await inMission(begun)).toMatchObject({ status: 'READY_FOR_REVIEW' })
  await at.founder.steerMission({ sessionId: begun, content: 'In July' })
  const { situation, messages } = await turnOf(begun)
  expect(messages.map(({ content }) => content)).toEqual(['In July'])
  expect(situation).toContain(`its correction “Third letter” (design ${third.jobId})`)
  expect(situation).not.toContain('Second letter')
})

it('tells a Build that began without a design of the one that is approved while it works', async () => {
  const begun = await build(prices)
  await turnOf(begun)
  const sign = await approvedDesign(at, missionId, 'Sign')
  expect(await against(begun)).toBe('Sign')
  const { run } = await mission(begun)
  const told = await at.founder.takeRunnerMessages({ executionId: run!.id })
  expect(told.at(-1)?.content).toContain(`Design approved: Sign (design ${sign.jobId})`)
})

it('tells a Build which others are at work in its folder', async () => {
  await at.founder.setInitiativeWorkingFolder({ sessionId: missionId, workingDirectory: '/code/harbour' })
  await changePlan(update(letters, { dependencyIds: [] }))
  const [first, second] = [await build(prices), await build(letters)]
  expect(await situation(first)).toContain(`“Letters” (Build ${second})`)
  await at.agent.ends(first)
  expect(await situation(second)).not.toContain(first)
})

it('takes a design and its correction for one', async () => {
  const waiting = await build(letters)
  const { jobId } = await approvedDesign(at, missionId, 'Letter')
  await approvedDesign(at, missionId, 'Second letter', jobId)
  expect(await against(waiting)).toBe('Second letter')
})

it('keeps the design that a proposal names when the founder starts that Build by hand', async () => {
  const letter = await approvedDesign(at, missionId, 'Letter')
  await approvedDesign(at, missionId, 'Sign')
  await use('propose_build', { taskId: prices, designId: letter.jobId })
  expect(await against(await build(prices))).toBe('Letter')
})

it.each([
  ['that names none of several designs', false],
  ['that was once given the newest design on a guess', true],
])('tells a Build %s of all, and calls none its own', async (_, wasGuessed) => {
  const sign = await approvedDesign(at, missionId, 'Sign')
  const letter = await approvedDesign(at, missionId, 'Letter')
  const id = await build(prices)
  const { store } = at.services
  const guess = {
    kind: 'design' as const,
    ref: 'document',
    title: 'Letter',
    metadata: { designId: letter.jobId },
  }
  if (wasGuessed) store.write(() => addLink(store, { id, workspace_id: at.workspace.id }, guess))
  expect(await against(id)).toBeUndefined()
  const told = await situation(id)
  expect(told).toContain(`- “Letter” (design ${letter.jobId})\n- “Sign” (design ${sign.jobId})`)
  expect(told).not.toContain('The design to build against')
})

it.each<[string, () => Promise<void>, string]>([
  ['dropped', () => changePlan({ op: 'archive', taskId: prices }), 'Its task was dropped.'],
  ['done', () => setStatus(prices, 'done'), 'Its task is done already.'],
  [
    'given to the founder',
    () => changePlan({ op: 'update', taskId: prices, fields: { executor: 'founder' } }),
    'The plan gives its task to you.',
  ],
])('takes back the proposal to build a task that was %s', async (_, change, why) => {
  await use('propose_build', { taskId: prices })
  const [proposal] = await waiting()
  await change()
  expect(await waiting()).toEqual([])
  const { id: actionId, actionHash } = proposal!
  const late = { actionId, decision: 'approve' as const, expectedActionHash: actionHash }
  await expect(at.founder.decideAction(late)).rejects.toThrow(why)
})

it('leaves finished what an older change of the plan would have dropped', async () => {
  await use('propose_plan_change', { summary: 'No prices', edits: [archive(prices)] })
  await setStatus(prices, 'done')
  await approve('change_initiative_plan')
  const item = await at.founder.getWorkItem({ workspaceSlug: at.workspaceSlug, recordId: prices })
  expect(item!.document).toMatchObject({ status: 'done', archived: true })
})

it('keeps a subtask that goes elsewhere by the same change that drops the task above it', async () => {
  const { workspaceSlug } = at
  const read = async () => (await at.founder.getWorkItem({ workspaceSlug, recordId: winter }))!.document
  const { status } = await read()
  await changePlan(archive(prices), update(winter, { parentId: letters }))
  expect(await read()).toMatchObject({ status, archived: false, parentId: letters })
})

it('adds no task beneath one that was dropped since the change was proposed', async () => {
  const fields = { title: 'Spring prices', parentId: prices }
  await use('propose_plan_change', { summary: 'More', edits: [{ op: 'create', fields }] })
  await setStatus(prices, 'cancelled')
  await expect(approve('change_initiative_plan')).rejects.toThrow('A task of this change is gone')
})

it('begins a Build that waited for a task which became part of its own', async () => {
  const sessionId = await build(letters)
  expect(await inMission(sessionId)).toMatchObject({ status: 'WAITING', waitsFor: ['Prices'] })
  await changePlan(update(prices, { parentId: letters }))
  expect(await inMission(sessionId)).toMatchObject({ status: 'BUILDING', waitsFor: [] })
})

it('goes on with the approved plan when another one is rejected', async () => {
  const other = { target: 'Twenty bookings', closeCondition: 'By June', plan }
  await expect(use('propose_plan', other)).rejects.toThrow('Say in onlyReworded')
  await use('propose_plan', { ...other, onlyReworded: [] })
  expect((await mission()).stage).toBe('Proposed')
  await changePlan(update(prices, { title: 'Fares' }))
  const told = (await mission()).decisions.at(-1)?.resultSummary
  expect(told).toBe('1 task changed. The plan that waits for a decision needs a new proposal now.')
  await decide('approve_initiative_plan', 'reject')
  expect(await mission()).toMatchObject({ stage: 'Executing', outcome: 'Ten bookings' })
})

it('offers no folder again that the founder took off the list, though a Build works there', async () => {
  const { founder, workspaceSlug } = at
  const change = { workspaceSlug, folder: '/code/harbour' }
  await founder.changeWorkingDirectories({ ...change, change: 'add' })
  await use('propose_build', { taskId: prices, workingDirectory: '/code/harbour/' })
  expect(await waiting()).toMatchObject([{ payload: { workingDirectory: '/code/harbour' } }])
  await founder.changeWorkingDirectories({ ...change, change: 'remove' })
  await approve('start_build')
  expect((await founder.getWorkspace({ slug: workspaceSlug })).workingDirectories).toEqual([])
  // A planning Codex can't see that folder, and would call what was built there missing.
  const { store } = at.services
  store.write(() => store.run(`UPDATE conversations SET engine = 'codex' WHERE id = ?`, missionId))
  const planner = conversationById(store, missionId)
  expect(initiativeSituation(store, planner)!.text).toContain('Builds worked in /code/harbour, too.')
  for (const working_directory of ['/code', '/code/', '/code/harbour/'])
    expect(initiativeSituation(store, { ...planner, working_directory })!.text).not.toContain('Builds worked')
  // On Windows it can.
  store.write(() => store.run(String.raw`UPDATE conversations SET working_directory = 'C:\harbour'`))
  expect(initiativeSituation(store, planner)!.text).not.toContain('Builds worked in')
})

it('asks for a folder by its whole path, and takes those of the company as the founder wrote them', async () => {
  const { founder, workspaceSlug } = at
  const folder = '/code/pier/'
  await founder.changeWorkingDirectories({ workspaceSlug, folder, change: 'add' })
  await use('propose_build', { taskId: prices, workingDirectory: '/code/pier' })
  expect(await waiting()).toMatchObject([{ payload: { workingDirectory: folder } }])
  await founder.changeWorkingDirectories({ workspaceSlug, folder, change: 'remove' })
  await founder.changeWorkingDirectories({ workspaceSlug, folder: '/code/harbour', change: 'add' })
  await expect(use('propose_build', { taskId: prices, workingDirectory: 'harbour' })).rejects.toThrow(
    'are: /code/harbour.',
  )
})

it('builds no task that was dropped', async () => {
  await changePlan({ op: 'archive', taskId: prices })
  await expect(build(prices)).rejects.toThrow('dropped')
  await expect(use('propose_build', { taskId: prices })).rejects.toThrow('dropped')
  expect((await mission()).builds).toEqual([])
})

it('proposes a Build in the words that its task has now, and approves none in the earlier ones', async () => {
  await use('propose_build', { taskId: prices })
  const { id: actionId, actionHash } = (await waiting())[0]!
  await changePlan({ op: 'update', taskId: prices, fields: { description: 'In euros' } })
  expect(await waiting()).toMatchObject([{ id: actionId, payload: { description: 'In euros' } }])
  const late = { actionId, decision: 'approve' as const, expectedActionHash: actionHash }
  await expect(at.founder.decideAction(late)).rejects.toThrow(/^This changed since/)
  await approve('start_build')
  expect(await heardBy((await mission()).builds[0]!.id)).toEqual(['In euros'])
})

it('takes what was cancelled with an initiative for unfinished, until the founder reopens it', async () => {
  const first = await build(prices)
  const second = await build(letters)
  await at.founder.closeMission({ sessionId: missionId })
  expect((await mission()).builds).toMatchObject([{ status: 'CANCELLED' }, { status: 'CANCELLED' }])
  await at.founder.steerMission({ sessionId: missionId, content: 'Go on after all' })
  expect(await situation(missionId)).toContain(`Prices (${first}): cancelled`)
  await at.founder.updateBuildSession({ sessionId: second, completed: false })
  expect(await inMission(second)).toMatchObject({ status: 'WAITING', runStatus: null, waitsFor: ['Prices'] })
  await at.founder.steerMission({ sessionId: first, content: 'You too' })
  expect(await inMission(first)).toMatchObject({ status: 'BUILDING', runStatus: 'Queued' })
  await at.founder.updateBuildSession({ sessionId: first, completed: true })
  expect(await inMission(second)).toMatchObject({ runStatus: 'Queued', waitsFor: [] })
})

it('keeps what was delivered when its initiative is resolved', async () => {
  const first = await build(prices)
  await build(letters)
  await at.agent.ends(first)
  await at.founder.resolveMission({ sessionId: missionId, verdict: 'met', summary: 'Ten bookings.' })
  expect((await mission()).builds).toMatchObject([{ status: 'COMPLETED' }, { status: 'CANCELLED' }])
})

it('tells the brief of a question in a resolved initiative’s Build, as Home does', async () => {
  const sessionId = await build(prices)
  await at.agent.ends(sessionId)
  await at.founder.resolveMission({ sessionId: missionId, verdict: 'met', summary: 'Ten bookings.' })
  await at.founder.steerMission({ sessionId, content: 'And in winter?' })
  await use('await_reply', {}, sessionId)
  await at.agent.ends(sessionId)
  const { text } = companySituation(at.services.store, conversationById(at.services.store, missionId))!
  expect(text).toContain('finds under CIC, the first screen:\n- The Build “Prices”: answer its agent')
  expect(text).toContain(`](/initiatives/${missionId})\n`)
})

it.each([
  ['failed', 'Go on now'],
  ['failed', 'Go'],
  ['was stopped', 'Go on now'],
])('a Build that %s goes on after a plan change, once the founder said “%s”', async (end, content) => {
  const sessionId = await build(prices)
  if (end === 'failed') await at.agent.ends(sessionId, 'The network is gone.')
  else await at.founder.stopMission({ sessionId })
  const edits = [{ op: 'update', taskId: letters, fields: { description: 'Short ones' } }]
  await use('propose_plan_change', { summary: 'Shorter', edits })
  await at.founder.steerMission({ sessionId, content })
  expect(await inMission(sessionId)).toMatchObject({ held: true })
  await approve('change_initiative_plan')
  expect(await inMission(sessionId)).toMatchObject({ held: false, runStatus: 'Queued' })
})

it('counts what the founder accepts from a Build in the plan, and lets the next one begin', async () => {
  const first = await build(prices)
  const second = await build(letters)
  await at.agent.ends(first)
  const done = async () =>
    (await at.founder.listMissionBoard({ workspaceSlug: at.workspaceSlug })).find(
      row => row.id === missionId,
    )!.tasks
  expect(await done()).toMatchObject({ total: 3, done: 0 })
  await at.founder.updateBuildSession({ sessionId: first, completed: true })
  expect(await done()).toMatchObject({ total: 3, done: 2 })
  expect(await inMission(second)).toMatchObject({ runStatus: 'Queued' })
  await at.founder.updateBuildSession({ sessionId: first, completed: false })
  expect(await done()).toMatchObject({ total: 3, done: 0 })
  await at.agent.ends(second)
  await at.founder.resolveMission({ sessionId: missionId, verdict: 'met', summary: 'Ten bookings.' })
  expect(await done()).toMatchObject({ total: 3, done: 3 })
})

it('says of an approved Build what it waits for, instead of that it has started', async () => {
  await build(prices)
  await use('propose_build', { taskId: letters })
  await approve('start_build')
  const { decisions, events } = await mission()
  expect(decisions.at(-1)?.resultSummary).toBe('The Build begins by itself once this is done: Prices.')
  expect(events.flatMap(event => (event.type === 'build' ? [event.title] : []))).toEqual([
    'Build started: Prices',
    'Build waits: Letters',
  ])
  expect(await situation(missionId)).toContain('begins after Prices')
  const { store } = at.services
  const { text } = companySituation(store, conversationById(store, missionId))!
  expect(text).toContain('Letters: begins after Prices')
})

it('leaves to the founder what the plan gives to the founder', async () => {
  const edits = [letters, winter].map(taskId => ({ op: 'update', taskId, fields: { executor: 'founder' } }))
  await changePlan(...edits)
  const ownTasks = async () =>
    (await at.founder.listMissionBoard({ workspaceSlug: at.workspaceSlug }))[0]!.ownTasks
  const sessionId = await build(prices)
  expect(await situation(sessionId)).not.toContain('Winter prices')
  // The letters wait for the prices.
  expect(await ownTasks()).toEqual([{ id: winter, title: 'Winter prices' }])
  await at.founder.updateBuildSession({ sessionId, completed: true })
  expect(await ownTasks()).toMatchObject([{ id: winter }, { id: letters }])
  const items = await at.founder.listWorkItems({ workspaceSlug: at.workspaceSlug })
  expect(items.find(({ id }) => id === winter)?.document.status).not.toBe('done')
  await expect(use('propose_build', { taskId: letters })).rejects.toThrow('gives this task to the founder')
})

it.each(['Executing', 'Verifying', 'RollingOut'])(
  'keeps an initiative without an approved plan out of the stage %s',
  async stage => {
    const { workspaceSlug } = at
    const { sessionId } = await at.founder.startMission({ workspaceSlug, objective: 'Paint the pier' })
    await expect(use('update_initiative', { stage }, sessionId)).rejects.toThrow('not approved a plan')
    expect((await mission(sessionId)).stage).toBe('Discovering')
    await use('update_initiative', { stage })
    expect((await mission()).stage).toBe(stage)
  },
)

it('tells the initiative of a Build’s first failure, and of the success after it', async () => {
  const sessionId = await build(prices)
  const told = async () =>
    (await mission()).events.filter(({ resourceType }) => resourceType === 'build').map(({ title }) => title)
  const name = (await inMission(sessionId)).title
  const before = await told()
  for (const failure of ['The folder is gone.', 'The folder is still gone.', undefined]) {
    await at.agent.ends(sessionId, failure)
    await at.founder.steerMission({ sessionId, content: 'Again' })
  }
  expect((await told()).slice(before.length)).toEqual([`Build failed: ${name}`, `Build finished: ${name}`])
})

it('lets a measure report on what was promised, and tells the check so', async () => {
  const { founder, workspaceSlug } = at
  const { initiatives } = await founder.listObservations({ workspaceSlug })
  const signals = [
    { id: 'target', name: 'Ten bookings' },
    { id: 'close_condition', name: 'By May' },
  ]
  expect(initiatives).toMatchObject([{ id: missionId, signals }])
  const config = observationOfMeasures([measureOf({ signalId: 'target' })], { missionId })
  const { id } = await founder.saveObservation({ workspaceSlug, config })
  await founder.checkObservation({ workspaceSlug, id })
  const { currentRun } = await founder.getObservation({ workspaceSlug, id })
  const { turn } = await founder.claimRunnerWork({ executionId: currentRun!.id, deviceId: 'sample' })
  expect(turn!.situation).toContain('"reportsOn":"Ten bookings"')
})

describe('a Build at work', () => {
  it.each([
    ['dropped', () => archive(prices), 'Its task was dropped.'],
    [
      'given to the founder',
      () => update(prices, { executor: 'founder' }),
      'The plan gives its task to you.',
    ],
  ])('ends when its task is %s, and says why', async (_, edit, why) => {
    const sessionId = await build(prices)
    await situation(sessionId)
    await changePlan(edit())
    expect(await at.founder.getBuildSession({ sessionId })).toMatchObject({
      status: 'CANCELLED',
      runStatus: 'Stopped',
      events: [{ title: `Cancelled. ${why}` }],
    })
  })

  it('hears what its task and those below it ask for now, delivered or not', async () => {
    const sessionId = await build(prices)
    await situation(sessionId)
    await changePlan(update(prices, { description: 'In euros' }), update(winter, { description: 'Half' }), {
      op: 'create',
      fields: { title: 'Spring', description: 'A third', parentId: prices },
    })
    const { run } = await mission(sessionId)
    const told = await at.founder.takeRunnerMessages({ executionId: run!.id })
    expect(told.map(({ content }) => content)).toEqual([
      'Go',
      `Task changed: Prices (task ${prices}). In euros`,
      `Task changed: Prices › Winter prices (task ${winter}). Half`,
      expect.stringMatching(/^Task added: Prices › Spring \(task .+\)\. A third$/),
    ])
    await at.agent.ends(sessionId)
    await changePlan(update(prices, { title: 'Fares' }))
    expect(await inMission(sessionId)).toMatchObject({ title: 'Fares', status: 'BUILDING' })
    expect(await heardBy(sessionId)).toEqual([`Task changed: Fares (task ${prices}). In euros`])
  })

  it('is told to which part a task belongs, where each part has one of its name', async () => {
    const create = (title: string, parentId: string) => ({ op: 'create', fields: { title, parentId } })
    const idsOf = async (title: string) =>
      (await at.founder.listWorkItems({ workspaceSlug: at.workspaceSlug }))
        .filter(({ document }) => document.title === title)
        .map(({ id }) => id)
    await changePlan(create('Summer prices', prices))
    const [summer] = await idsOf('Summer prices')
    await changePlan(create('Tests', winter), create('Tests', summer!))
    const tests = await idsOf('Tests')
    const sessionId = await build(prices)
    const told = await situation(sessionId)
    for (const [index, part] of ['Winter prices', 'Summer prices'].entries())
      expect(told).toMatch(new RegExp(`## Tests \\(task ${tests[index]}, .*\\)\n\nPart of Prices › ${part} `))
    await changePlan(archive(tests[1]!))
    const { run } = await mission(sessionId)
    const [, dropped] = await at.founder.takeRunnerMessages({ executionId: run!.id })
    expect(dropped!.content).toBe(`Task dropped: Prices › Summer prices › Tests (task ${tests[1]})`)
  })

  it('ends its turn in its own words after it gave up its task', async () => {
    const sessionId = await build(prices)
    await use('save_task', { taskId: prices, fields: { status: 'cancelled' } }, sessionId)
    await at.agent.ends(sessionId)
    expect(await inMission(sessionId)).toMatchObject({ status: 'READY_FOR_REVIEW' })
  })

  it('begins no more, once it delivered, for other words of a task that is done or the founder’s own', async () => {
    const [first, second] = [await build(prices), await build(letters)]
    await at.agent.ends(first)
    await setStatus(prices, 'done')
    await at.agent.ends(second)
    await changePlan(
      update(prices, { title: 'Fares' }),
      update(letters, { title: 'Cards', executor: 'founder' }),
    )
    expect((await mission()).builds).toMatchObject([
      { title: 'Fares', status: 'READY_FOR_REVIEW' },
      { title: 'Cards', status: 'READY_FOR_REVIEW' },
    ])
    expect((await mission()).decisions.at(-1)?.resultSummary).toBe(
      '2 tasks changed. Marked done, so no Build begins for it: Fares.',
    )
  })
})

describe('a Build that waits', () => {
  it.each<[string, () => Promise<void>, string]>([
    ['dropped with the one before it', () => changePlan(archive(prices), archive(letters)), 'was dropped'],
    ['cancelled', () => setStatus(letters, 'cancelled'), 'was dropped'],
    ['done', () => setStatus(letters, 'done'), 'is done'],
    ['given to the founder', () => changePlan(update(letters, { executor: 'founder' })), 'to you'],
  ])('ends when its task is %s, says why, and begins only on the founder’s word', async (_, change, why) => {
    const sessionId = await build(letters)
    await change()
    await setStatus(prices, 'done')
    expect(await at.founder.getBuildSession({ sessionId })).toMatchObject({
      status: 'CANCELLED',
      runStatus: null,
      events: [{ title: expect.stringContaining(why) }],
    })
    await at.founder.steerMission({ sessionId, content: 'All the same' })
    expect(await inMission(sessionId)).toMatchObject({ status: 'BUILDING' })
  })

  it('begins when the founder reopens it after it was cancelled', async () => {
    const sessionId = await build(letters)
    await setStatus(letters, 'cancelled')
    await setStatus(prices, 'done')
    await at.founder.updateBuildSession({ sessionId, completed: false })
    expect(await inMission(sessionId)).toMatchObject({ status: 'BUILDING' })
  })

  it('to be tried again ends with its task too, while one that has delivered stays', async () => {
    const delivered = await build(prices)
    await at.agent.ends(delivered)
    await setStatus(prices, 'done')
    const failed = await build(letters)
    await at.agent.ends(failed, 'The network is gone.')
    await use('propose_plan_change', { summary: 'Neither', edits: [archive(prices), archive(letters)] })
    await at.founder.steerMission({ sessionId: failed, content: 'Again' })
    await approve('change_initiative_plan')
    expect((await mission()).builds).toMatchObject([
      { status: 'READY_FOR_REVIEW' },
      { status: 'CANCELLED', runStatus: 'Failed' },
    ])
  })

  it.each<[string, (id: string, missionId: string) => Promise<unknown>]>([
    ['archived', id => saveItem(id, { archived: true })],
    ['left with its initiative', (_, sessionId) => at.founder.closeMission({ sessionId })],
  ])('begins once the task of others that it waited for is %s', async (_, leave) => {
    const { workspaceSlug } = at
    const { sessionId: other } = await at.founder.startMission({ workspaceSlug, objective: 'Post' })
    const document = { ...emptyWorkDocument('task', 'Buy stamps'), missionId: other }
    const { id } = await at.founder.saveWorkItem({ workspaceSlug, document })
    await changePlan(update(letters, { dependencyIds: [id] }))
    const sessionId = await build(letters)
    expect(await inMission(sessionId)).toMatchObject({ status: 'WAITING' })
    await leave(id, other)
    expect(await inMission(sessionId)).toMatchObject({ status: 'BUILDING' })
  })

  it('begins with the words that its task has by then', async () => {
    await use('propose_build', { taskId: letters })
    await approve('start_build')
    await changePlan(update(letters, { description: 'Long ones' }))
    await changePlan(update(letters, { title: 'Cards', description: 'Short ones' }))
    await setStatus(prices, 'done')
    const [{ id, title }] = (await mission()).builds as [InitiativeBuild]
    expect([title, ...(await heardBy(id))]).toEqual(['Cards', 'Short ones'])
  })

  it('for a device follows its initiative into another folder, and ends when its task is done by hand', async () => {
    const sessionId = await build(prices)
    const workingDirectory = '/code/harbour'
    await at.founder.setInitiativeWorkingFolder({ sessionId: missionId, workingDirectory })
    expect(await at.founder.getBuildSession({ sessionId })).toMatchObject({ workingDirectory })
    await setStatus(prices, 'done')
    expect(await inMission(sessionId)).toMatchObject({ status: 'CANCELLED' })
  })

  it('for work outside its initiative begins when that is done', async () => {
    const document = emptyWorkDocument('task', 'Buy stamps')
    const stamps = await at.founder.saveWorkItem({ workspaceSlug: at.workspaceSlug, document })
    await changePlan(update(letters, { dependencyIds: [stamps.id] }))
    const sessionId = await build(letters)
    expect(await inMission(sessionId)).toMatchObject({ waitsFor: ['Buy stamps'] })
    await setStatus(stamps.id, 'done')
    expect(await inMission(sessionId)).toMatchObject({ status: 'BUILDING' })
  })

  it.each([
    ['approve', 'Approved'],
    ['revise', 'Changes asked'],
    ['reject', 'Rejected'],
  ] as const)('for its own plan change is not finished, and hears the answer: %s', async (how, word) => {
    const finished = async () => (await mission()).events.filter(({ type }) => type === 'build_finished')
    const sessionId = await build(prices)
    const edits = [update(prices, { description: 'In euros' })]
    await use('propose_plan_change', { summary: 'Euros', edits }, sessionId)
    await at.agent.reports(sessionId, says('Prices are there'))
    await at.agent.ends(sessionId)
    expect(await finished()).toEqual([])
    expect(await inMission(sessionId)).toMatchObject({ held: true, currentTask: 'Prices' })
    await decide('change_initiative_plan', how, 'Think of July')
    expect(await heardBy(sessionId)).toEqual([
      expect.stringMatching(
        new RegExp(`^${word}: a plan change “Euros” \\(proposal .+\\)\\. Think of July$`),
      ),
    ])
    await at.agent.reports(sessionId, says('Noted'))
    await at.agent.ends(sessionId)
    expect(await finished()).toMatchObject([{ description: 'Noted\n\nEarlier: Prices are there' }])
  })

  it('for a reply stands on the board until it has one', async () => {
    const asking = async () =>
      (await at.founder.listMissionBoard({ workspaceSlug: at.workspaceSlug }))[0]!.buildsAwaitingReply
    const sessionId = await build(prices)
    await use('await_reply', {}, sessionId)
    await at.agent.ends(sessionId)
    expect(await asking()).toEqual([{ id: sessionId, title: 'Prices' }])
    await at.founder.steerMission({ sessionId, content: 'Forty' })
    expect(await asking()).toEqual([])
  })
})

it('keeps a Build stopped that had not heard of a decision yet', async () => {
  const sessionId = await build(prices)
  await use('propose_rule_change', { slug: 'build-rules', archive: true, reason: 'Outdated' }, sessionId)
  await approve('update_operating_document')
  await at.founder.stopMission({ sessionId })
  await setStatus(winter, 'done')
  expect(await inMission(sessionId)).toMatchObject({ status: 'STOPPED' })
})

it('has one open Build for a task, whoever asks for another', async () => {
  const inShop = { taskId: prices, workingDirectory: '/code/shop' }
  expect(await use('propose_build', inShop)).not.toHaveProperty('note')
  expect(await use('propose_build', { taskId: prices })).toMatchObject({
    note: expect.stringContaining('no working folder'),
  })
  expect(await waiting()).toMatchObject([{ payload: { workingDirectory: null } }])
  const sessionId = await build(prices)
  expect(await waiting()).toEqual([])
  expect(await build(prices)).toBe(sessionId)
  await expect(use('propose_build', { taskId: prices })).rejects.toThrow('The work goes on there')
  await at.agent.ends(sessionId)
  await expect(use('propose_build', { taskId: prices })).rejects.toThrow('It has delivered')
  await at.founder.steerMission({ sessionId, content: 'In euros' })
  await at.founder.stopMission({ sessionId })
  await expect(use('propose_build', { taskId: prices })).rejects.toThrow('It has stopped')
  await at.founder.updateBuildSession({ sessionId, completed: true })
  expect(await build(prices)).not.toBe(sessionId)
  // Whoever comes after it waits again.
  expect(await inMission(await build(letters))).toMatchObject({ waitsFor: ['Prices'] })
  await expect(at.founder.steerMission({ sessionId, content: 'More' })).rejects.toThrow(
    'Another Build is open',
  )
})

it('leaves a finished task that became part of another to the Build of that', async () => {
  const former = await build(prices)
  await at.agent.ends(former)
  await at.founder.updateBuildSession({ sessionId: former, completed: true })
  await build(letters)
  await changePlan(update(prices, { parentId: letters }))
  await expect(at.founder.steerMission({ sessionId: former, content: 'In euros' })).rejects.toThrow(
    'The work goes on there',
  )
  expect(await inMission(former)).toMatchObject({ status: 'COMPLETED' })
})
