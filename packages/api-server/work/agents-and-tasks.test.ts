// What founders write into tasks, and what agents make of it.
import { emptyWorkDocument, type WorkDocument } from '@quorvane/operating-contracts'
import { afterEach, beforeEach, expect, it } from 'vitest'
import { calls } from '../sample/sample-agent.ts'
import { type FounderAtWork, founderAtWork } from '../testing/founder-at-work.ts'

let at: FounderAtWork
let missionId: string
beforeEach(async () => {
  at = await founderAtWork()
  missionId = (await at.founder.startMission({ ...own(), objective: 'Open the season' })).sessionId
})
afterEach(() => at.close())

const own = () => ({ workspaceSlug: at.workspaceSlug })
const use = async <Answer>(name: string, input: Record<string, unknown>) =>
  (await at.agent.reports(missionId, calls(name, input)))[0] as Answer
const saved = (input: object) => use<{ taskId: string; versionId: string }>('save_task', { ...input })
const task = async (fields: object) => (await saved({ fields })).taskId
const documentOf = async (recordId: string) =>
  (await at.founder.getWorkItem({ ...own(), recordId }))!.document
async function founderWrites(recordId: string, fields: Partial<WorkDocument>) {
  const document = await documentOf(recordId)
  await at.founder.saveWorkItem({
    ...own(),
    recordId,
    expectedRevision: document.revision,
    document: { ...document, ...fields },
  })
}
async function decidePlan(kind: string) {
  const queue = (await at.founder.listDecisionQueue(own())).filter(row => row.kind === 'action')
  const { id, actionHash, payload } = queue.find(({ type }) => type === kind)!
  await at.founder.decideAction({ actionId: id, decision: 'approve', expectedActionHash: actionHash })
  return payload
}
async function approvePlan() {
  const { artifactId } = await use<{ artifactId: string }>('save_document', { title: 'Plan', content: 'x' })
  await use('propose_plan', { target: 'x', closeCondition: 'y', plan: artifactId })
  return decidePlan('approve_initiative_plan')
}

it('lets an agent write over a task’s words only once it has read them', async () => {
  const taskId = await task({ title: 'Checkout', description: 'Take cards' })
  await saved({ taskId, fields: { description: 'Take cards and cash' } })
  await founderWrites(taskId, { description: 'Take cards. Never store card numbers' })
  const refine = { taskId, fields: { description: 'Take cards quickly' } }
  await expect(saved(refine)).rejects.toThrow('holds words that you don’t start from')
  // How far the work is writes over nothing, and tells nobody that the words were read.
  await saved({ taskId, fields: { status: 'in_progress' } })
  await expect(saved(refine)).rejects.toThrow('holds words')

  const { content } = await use<{ content: string }>('read_tasks', { taskIds: [taskId] })
  expect(content).toContain('Never store card numbers')
  const versionId = /versionId (\w+)/.exec(content)![1]
  await saved({ ...refine, versionId })
  expect(await documentOf(taskId)).toMatchObject({ description: 'Take cards quickly', status: 'in_progress' })
})

it('takes what an agent adds to a task for no reading of the rest, and goes on from what it has read', async () => {
  const taskId = await task({ title: 'Checkout' })
  await founderWrites(taskId, { outcome: 'Nobody stores card numbers' })
  for (const fields of [{ status: 'in_progress' }, { description: 'Take cards' }]) {
    const { versionId } = await saved({ taskId, fields })
    await expect(saved({ taskId, versionId, fields: { outcome: 'Fast' } })).rejects.toThrow('holds words')
  }

  const { content } = await use<{ content: string }>('read_tasks', { taskIds: [taskId] })
  await saved({
    taskId,
    versionId: /versionId (\w+)/.exec(content)![1],
    fields: { acceptanceCriteria: 'In a minute' },
  })
  await saved({ taskId, fields: { completionSummary: 'Cards work' } })
  await saved({ taskId, fields: { outcome: 'Fast, and nobody stores card numbers' } })
  expect((await documentOf(taskId)).outcome).toBe('Fast, and nobody stores card numbers')
})

it('adds an agent’s evidence to what the founder linked', async () => {
  const taskId = await task({ title: 'Checkout' })
  const link = { kind: 'url' as const, label: 'HAR-1', ref: 'https://linear.example/HAR-1' }
  const proof = { kind: 'url' as const, label: 'Tests', ref: 'https://ci.example/1' }
  await founderWrites(taskId, { evidence: [link] })
  await saved({ taskId, fields: { status: 'done', evidence: [proof] } })
  await saved({ taskId, fields: { evidence: [{ ...proof, label: 'All tests' }] } })
  expect((await documentOf(taskId)).evidence).toEqual([link, { ...proof, label: 'All tests' }])
})

it('tells the agent that plans for the founder what they wrote into the tasks, or how to read it', async () => {
  const taskId = await task({ title: 'Checkout' })
  const situation = async () => {
    const { run } = await at.founder.getMission({ sessionId: missionId })
    return (await at.founder.claimRunnerWork({ executionId: run!.id, deviceId: 'sample' })).turn!.situation
  }
  await founderWrites(taskId, { description: 'Never store card numbers' })
  expect(await situation()).toContain('Never store card numbers')
  await founderWrites(taskId, { description: 'Long '.repeat(10_000) })
  expect(await situation()).toContain(`read_tasks tells what they ask for:\n- Checkout (${taskId})`)
})

it('lets the agent go on once the founder has done what the plan leaves to them', async () => {
  const taskId = await task({ title: 'Call the marinas', executor: 'founder' })
  await approvePlan()
  await at.agent.ends(missionId)
  await founderWrites(taskId, { status: 'done', completionSummary: 'Six agreed' })
  const { run } = await at.founder.getMission({ sessionId: missionId })
  const { turn } = await at.founder.claimRunnerWork({ executionId: run!.id, deviceId: 'sample' })
  expect(JSON.stringify(turn!.messages)).toContain('Done by the founder: Call the marinas')
  expect(turn!.situation).toContain('carried out by the founder')
})

it('lets the agent go on to the end once the founder has settled the last task by hand', async () => {
  const [posters, letter] = [
    await task({ title: 'Posters', executor: 'founder' }),
    await task({ title: 'Letter' }),
  ]
  await approvePlan()
  await at.agent.ends(missionId)
  const latest = async () => (await at.founder.getMission({ sessionId: missionId })).run!
  const { id: before } = await latest()
  await founderWrites(letter, { status: 'done', completionSummary: 'Enough' })
  expect(await latest()).toMatchObject({ id: before })
  await founderWrites(posters, { status: 'cancelled', deviationNote: 'They come to us' })
  const { turn } = await at.founder.claimRunnerWork({ executionId: (await latest()).id, deviceId: 'sample' })
  const heard = JSON.stringify(turn!.messages)
  expect(heard).toContain('Marked done by the founder: Letter')
  expect(heard).toMatch(/Dropped by the founder: Posters \(task [^)]+\)\. They come to us/)
})

it.each([
  ['goes on from why the founder rejected its work', 'Ask for the page alone', 'Queued'],
  ['hears only later of a no without a reason', undefined, 'Completed'],
] as const)('%s', async (_, reason, status) => {
  const taskId = await task({ title: 'Page', executor: 'build' })
  await approvePlan()
  await use('propose_build', { taskId })
  // The second turn is for the approved plan.
  for (const _turn of [1, 2]) await at.agent.ends(missionId)
  const [waiting] = await at.founder.listDecisionQueue(own())
  const { id: actionId } = waiting as { id: string }
  await at.founder.decideAction({ actionId, decision: 'reject', reason })
  expect((await at.founder.getMission({ sessionId: missionId })).run).toMatchObject({ status })
})

it('goes on from why the founder rejected its work while a Build waits for them', async () => {
  const taskId = await task({ title: 'Page', executor: 'build' })
  await approvePlan()
  await use('propose_build', { taskId })
  await use('propose_plan_change', {
    summary: 'A post too',
    edits: [{ op: 'create', fields: { title: 'Post' } }],
  })
  for (const _turn of [1, 2]) await at.agent.ends(missionId)
  const queue = (await at.founder.listDecisionQueue(own())).filter(row => row.kind === 'action')
  const { id: actionId } = queue.find(({ type }) => type === 'change_initiative_plan')!
  await at.founder.decideAction({ actionId, decision: 'reject', reason: 'Two posts, by Thursday' })
  expect((await at.founder.getMission({ sessionId: missionId })).run).toMatchObject({ status: 'Queued' })
})

it('lets a change of the plan take the place of one that still waits, and names the others', async () => {
  await approvePlan()
  const change = (summary: string, insteadOf?: string[]) =>
    use<{ actionId: string; stillWaiting?: object[] }>('propose_plan_change', {
      summary,
      edits: [{ op: 'create', fields: { title: summary } }],
      insteadOf,
    })
  const [thursday, letters] = [await change('On Thursday'), await change('Letters')]
  expect(letters.stillWaiting).toEqual([{ actionId: thursday.actionId, summary: 'On Thursday' }])
  const friday = await change('On Friday', [thursday.actionId])
  expect(friday.stillWaiting).toEqual([{ actionId: letters.actionId, summary: 'Letters' }])
  const queue = await at.founder.listDecisionQueue(own())
  expect(queue).toMatchObject([{ id: letters.actionId }, { id: friday.actionId }])
  await expect(change('On Sunday', [thursday.actionId])).rejects.toThrow('still waits')
})

it('goes on from why the founder rejected a whole plan', async () => {
  const { artifactId } = await use<{ artifactId: string }>('save_document', { title: 'Plan', content: 'x' })
  await use('propose_plan', { target: 'x', closeCondition: 'y', plan: artifactId })
  await at.agent.ends(missionId)
  const [waiting] = await at.founder.listDecisionQueue(own())
  const { id: actionId } = waiting as { id: string }
  await at.founder.decideAction({ actionId, decision: 'reject', reason: 'Only gloves' })
  expect((await at.founder.getMission({ sessionId: missionId })).run).toMatchObject({ status: 'Queued' })
})

it('lets the agent go on from each task that it left to their review, before they look at the rest', async () => {
  const [ad, letter] = [await task({ title: 'Ad' }), await task({ title: 'Letter' })]
  await task({ title: 'Prices' })
  await approvePlan()
  for (const taskId of [ad, letter]) await saved({ taskId, fields: { status: 'in_review' } })
  await at.agent.ends(missionId)
  const heard = async () => {
    const { id: executionId } = (await at.founder.getMission({ sessionId: missionId })).run!
    const { turn } = await at.founder.claimRunnerWork({ executionId, deviceId: 'sample' })
    await at.founder.answerRunnerWork({ executionId, outcome: { kind: 'completed' } })
    return JSON.stringify(turn!.messages)
  }
  await founderWrites(ad, { status: 'in_progress', deviationNote: 'Write as we talk' })
  expect(await heard()).toMatch(/Not accepted by the founder: Ad \(task [^)]+\)\. Write as we talk/)
  await founderWrites(letter, { status: 'done', deviationNote: 'In English too' })
  expect(await heard()).toMatch(/Marked done by the founder: Letter \(task [^)]+\)\. In English too/)
  // What they said of the one before is no wish for this one.
  await founderWrites(ad, { status: 'in_review' })
  await founderWrites(ad, { status: 'done', completionSummary: 'Good' })
  expect(await heard()).toMatch(/Marked done by the founder: Ad \(task [^)]+\)\. Good"/)
})

it.each(['initiative', 'build'] as const)(
  'lets the agent go on without what the founder dropped on their review, if the %s made it',
  async executor => {
    const poster = await task({ title: 'Poster', executor })
    await task({ title: 'Newsletter' })
    await approvePlan()
    await saved({ taskId: poster, fields: { status: 'in_review' } })
    for (const _turn of [1, 2]) await at.agent.ends(missionId)
    await founderWrites(poster, { status: 'cancelled', deviationNote: 'Only the newsletter' })
    expect((await at.founder.getMission({ sessionId: missionId })).run).toMatchObject({ status: 'Queued' })
  },
)

it('lets the agent go on from what the founder sent back while a Build waits for them', async () => {
  const [letter, page] = [await task({ title: 'Letter' }), await task({ title: 'Page', executor: 'build' })]
  await approvePlan()
  await use('propose_build', { taskId: page })
  for (const taskId of [letter, page]) await saved({ taskId, fields: { status: 'in_review' } })
  for (const _turn of [1, 2]) await at.agent.ends(missionId)
  await founderWrites(letter, { status: 'in_progress', deviationNote: 'Too cold' })
  expect((await at.founder.getMission({ sessionId: missionId })).run).toMatchObject({ status: 'Queued' })
})

it('lets the agent go on from what the founder accepted while a Build waits whose task names nobody', async () => {
  const [ad, page] = [await task({ title: 'Ad' }), await task({ title: 'Page' })]
  await approvePlan()
  const asked = { objective: 'Page', missionId, taskId: page }
  const { sessionId: buildId } = await at.founder.startBuildSession({ ...own(), ...asked })
  await at.agent.ends(buildId)
  expect(await documentOf(page)).toMatchObject({ status: 'in_review' })
  const board = await at.founder.listMissionBoard(own())
  expect(board.find(({ id }) => id === missionId)?.tasksInReview).toEqual([
    { id: page, title: 'Page', buildId },
  ])
  await saved({ taskId: ad, fields: { status: 'in_review' } })
  for (const _turn of [1, 2]) await at.agent.ends(missionId)
  await founderWrites(ad, { status: 'done', completionSummary: 'Good' })
  expect((await at.founder.getMission({ sessionId: missionId })).run).toMatchObject({ status: 'Queued' })
})

it('lets the agent go on from a Build whose task the founder marks done, and not again from its verdict', async () => {
  const page = await task({ title: 'Page', executor: 'build' })
  await task({ title: 'Letter' })
  await approvePlan()
  const asked = { objective: 'Page', missionId, taskId: page }
  const { sessionId: buildId } = await at.founder.startBuildSession({ ...own(), ...asked })
  await at.agent.ends(buildId)
  for (const _turn of [1, 2]) await at.agent.ends(missionId)
  const run = async () => (await at.founder.getMission({ sessionId: missionId })).run
  await founderWrites(page, { status: 'done', completionSummary: 'Good' })
  expect(await run()).toMatchObject({ status: 'Queued' })
  await at.agent.ends(missionId)
  await at.founder.updateBuildSession({ sessionId: buildId, completed: true })
  expect(await run()).toMatchObject({ status: 'Completed' })
})

it('puts each thing that a task asks for before the founder, and says which of two alike comes first', async () => {
  const [api, screens] = [await task({ title: 'API' }), await task({ title: 'Screens' })]
  const tests = await task({ title: 'Tests', parentId: api })
  await task({ title: 'Tests', parentId: screens, dependencyIds: [tests] })
  await saved({ taskId: api, fields: { acceptanceCriteria: '1. Fast\n2. Safe' } })
  const { trees } = (await approvePlan()) as { trees: { content: string }[] }
  expect(trees[0]!.content).toContain('**Acceptance criteria:**\n\n1. Fast\n2. Safe')
  expect(trees[1]!.content).toContain('after API › Tests*')
})

it('says of a plan’s tasks which the agent took out again, and which are done', async () => {
  await task({ title: 'Prices' })
  await saved({ taskId: await task({ title: 'Letters' }), fields: { status: 'cancelled' } })
  const page = await task({ title: 'Page' })
  await saved({ taskId: page, fields: { status: 'done', completionSummary: 'It is up.' } })
  expect(await approvePlan()).toMatchObject({
    trees: [{ title: 'Prices' }, { title: 'Letters (cancelled)' }, { title: 'Page (done)' }],
  })
})

it('tells an agent how far the tasks are that its own wait for, also those of another initiative', async () => {
  const prices = await task({ title: 'Prices' })
  missionId = (await at.founder.startMission({ ...own(), objective: 'A second harbour' })).sessionId
  await task({ title: 'Letters', dependencyIds: [prices] })
  await founderWrites(prices, { status: 'done', completionSummary: 'Agreed' })
  const { content } = await use<{ content: string }>('read_tasks', {})
  expect(content).toContain(`after Prices (task ${prices}, done)`)
})

it('tells an agent that its task waits for none that was taken out of the plan', async () => {
  const letter = await task({ title: 'Letter' })
  await task({ title: 'Send it', dependencyIds: [letter] })
  await use('save_task', { taskId: letter, fields: { archived: true } })
  const { content } = await use<{ content: string }>('read_tasks', {})
  expect(content).toContain(`after Letter (task ${letter}, archived)`)
})

it('leaves no task beside an approved plan, where nobody would do it', async () => {
  await task({ title: 'Prices' })
  await approvePlan()
  await expect(task({ title: 'Sign at the harbour', executor: 'founder' })).rejects.toThrow(
    'propose_plan_change',
  )
  const edits = [{ op: 'create', fields: { title: 'Sign at the harbour', executor: 'founder' } }]
  await use('propose_plan_change', { summary: 'One more', edits })
  await decidePlan('change_initiative_plan')
  const [initiative] = await at.founder.listMissionBoard(own())
  expect(initiative!.ownTasks).toMatchObject([{ title: 'Sign at the harbour' }])
  // An agent that is at work hears of the approval alone.
  const { content } = await use<{ content: string }>('read_tasks', {})
  expect(content).toContain(`Sign at the harbour (task ${initiative!.ownTasks[0]!.id}`)
  // What can wait holds up no Build, and planned anew, the whole comes before the founder at once.
  await task({ title: 'Crooked footer', kind: 'opportunity' })
  await use('update_initiative', { stage: 'Discovering' })
  await task({ title: 'Letters' })
  await approvePlan()
  expect((await at.founder.listWorkItems(own())).filter(({ locked }) => locked)).toHaveLength(4)
})

it('puts a new task after or below another new one, and after none that isn’t there', async () => {
  await expect(task({ title: 'Letters', dependencyIds: ['Prices'] })).rejects.toThrow('no task “Prices”')
  await task({ title: 'Prices' })
  await approvePlan()
  const create = (fields: object) => ({ op: 'create', fields })
  const page = create({ title: 'Page' })
  const form = create({ title: 'Form', dependencyIds: ['Page'] })
  const part = create({ title: 'Button', parentId: 'Form' })
  const change = (...edits: object[]) => use('propose_plan_change', { summary: 'More', edits })
  await expect(change(form, page)).rejects.toThrow('no task “Page”')
  await change(page, form, part)
  await decidePlan('change_initiative_plan')
  const items = await at.founder.listWorkItems(own())
  const idOf = (title: string) => items.find(({ document }) => document.title === title)!.id
  expect((await documentOf(idOf('Form'))).dependencyIds).toEqual([idOf('Page')])
  expect((await documentOf(idOf('Button'))).parentId).toBe(idOf('Form'))
})

it('names every task that goes with an archived one, and refuses once another stands there', async () => {
  const prices = await task({ title: 'Prices' })
  const winter = await task({ title: 'Winter', parentId: prices })
  await task({ title: 'Skis', parentId: winter })
  const stays = await task({ title: 'Summer', parentId: prices })
  await approvePlan()
  const propose = (...edits: object[]) => use('propose_plan_change', { summary: 'Otherwise', edits })
  const archive = [
    { op: 'archive', taskId: prices },
    { op: 'update', taskId: stays, fields: { parentId: null } },
  ]
  await propose(...archive)
  const waiting = (await at.founder.listDecisionQueue(own())).filter(row => row.kind === 'action')
  const { edits } = waiting[0]!.payload as { edits: { op: string; title: string }[] }
  expect(edits.map(({ op, title }) => `${op} ${title}`)).toEqual([
    'update Prices › Summer',
    'archive Prices',
    'archive Prices › Winter',
    'archive Prices › Winter › Skis',
  ])

  await propose({ op: 'create', fields: { title: 'Sledges', parentId: winter } })
  const [first, second] = (await at.founder.listDecisionQueue(own())).filter(row => row.kind === 'action')
  const approve = ({ id, actionHash }: typeof first & object) =>
    at.founder.decideAction({ actionId: id, decision: 'approve', expectedActionHash: actionHash })
  const [removal, addition] = first!.id === waiting[0]!.id ? [first!, second!] : [second!, first!]
  await approve(addition)
  await expect(approve(removal)).rejects.toThrow(
    '“Prices › Winter › Sledges” changed since this was proposed',
  )
  await at.founder.decideAction({
    actionId: removal.id,
    decision: 'reject',
    expectedActionHash: removal.actionHash,
  })
  await propose(...archive)
  await decidePlan('change_initiative_plan')
  const items = await at.founder.listWorkItems(own())
  const left = items.filter(({ document }) => !document.archived).map(({ document }) => document.title)
  expect(left).toEqual(['Summer'])
})

it('archives both of two tasks that the founder read, though one stands below the other by now', async () => {
  const [prices, winter] = [await task({ title: 'Prices' }), await task({ title: 'Winter' })]
  await approvePlan()
  const propose = (...edits: object[]) => use('propose_plan_change', { summary: 'Otherwise', edits })
  const archive = [prices, winter].map(taskId => ({ op: 'archive', taskId }))
  await expect(
    propose(...archive, { op: 'create', fields: { title: 'Skis', parentId: winter } }),
  ).rejects.toThrow('can’t stand below one that this change archives')
  await propose({ op: 'update', taskId: winter, fields: { parentId: prices } })
  await propose(...archive)
  // The one that was proposed first is decided first.
  await decidePlan('change_initiative_plan')
  expect((await documentOf(winter)).parentId).toBe(prices)
  await decidePlan('change_initiative_plan')
  expect((await documentOf(winter)).archived).toBe(true)
})

it('finds what stands alone on the Product board, and takes it into a plan that isn’t approved yet', async () => {
  const standalone = async (title: string) =>
    (await at.founder.saveWorkItem({ ...own(), document: emptyWorkDocument('opportunity', title) })).id
  const [garlic, onions] = [await standalone('Garlic'), await standalone('Onions')]
  const { content } = await use<{ content: string }>('read_tasks', {})
  expect(content).toContain(`Garlic (task ${garlic}, backlog, normal priority), of no initiative`)
  await saved({ taskId: garlic, fields: { status: 'in_progress' } })
  expect(await documentOf(garlic)).toMatchObject({ missionId, title: 'Garlic' })
  await approvePlan()
  // Proposed anew, it would stand there twice.
  await expect(saved({ taskId: onions, fields: { status: 'done' } })).rejects.toThrow(
    /propose_plan_change.* “Onions” itself stays on their Product board/,
  )
  // Whoever the founder talks with about the company hears of the initiative's as well.
  const { sessionId } = await at.founder.startWorkspaceDiscussion({
    ...own(),
    title: 'Today',
    openingMessage: 'Which task on my board first?',
    requestId: 'today',
  })
  const [told] = (await at.agent.reports(sessionId, calls('read_tasks', {}))) as [{ content: string }]
  expect(told.content).toContain(`## Onions (task ${onions}`)
  expect(told.content).toMatch(/Garlic .*, of “Open the season”/)
})

it('lets the next initiative take up what one left open when it ended', async () => {
  const garlic = await task({ title: 'Garlic' })
  const cloves = await task({ title: 'Cloves', parentId: garlic })
  await approvePlan()
  await at.founder.closeMission({ sessionId: missionId, requestId: 'end' })
  missionId = (await at.founder.startMission({ ...own(), objective: 'Do what is left' })).sessionId
  const { content } = await use<{ content: string }>('read_tasks', {})
  expect(content).toMatch(/Garlic .*, of “Open the season” \(abandoned\)/)
  await saved({ taskId: garlic, fields: { status: 'ready' } })
  for (const id of [garlic, cloves]) expect(await documentOf(id)).toMatchObject({ missionId })
})

it('lets a Build that the founder began alone go on with what stands alone under Product', async () => {
  const document = { ...emptyWorkDocument('opportunity', 'Garlic'), description: 'From October on' }
  const { id: wish } = await at.founder.saveWorkItem({ ...own(), document })
  const planned = await task({ title: 'Checkout' })
  const { sessionId } = await at.founder.startBuildSession({ ...own(), objective: 'Add the garlic' })
  const [read, , added] = (await at.agent.reports(
    sessionId,
    calls('read_tasks', {}),
    calls('save_task', { taskId: wish, fields: { status: 'done' } }),
    calls('save_task', { fields: { title: 'Onions too' } }),
  )) as [{ content: string }, unknown, { taskId: string }]
  expect(read.content).toContain('From October on')
  expect(read.content).not.toContain(planned)
  expect(await documentOf(wish)).toMatchObject({ status: 'done' })
  expect(await documentOf(added.taskId)).toMatchObject({ missionId: null })
})
