import {
  emptySalesAudience,
  emptySalesLead,
  type SalesLead,
  type SalesMove,
} from '@quorvane/operating-contracts'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { calls } from '../sample/sample-agent.ts'
import { says } from '../sample/scene.ts'
import { type FounderAtWork, founderAtWork } from '../testing/founder-at-work.ts'
import { givenTo } from '../turns/given/given.ts'
import { salesContext } from './sales-context.ts'
import { findTalk } from './sales-talk.ts'

let at: FounderAtWork
let own: { workspaceSlug: string }
const now = new Date('2026-03-10T12:00:00Z')
beforeAll(async () => {
  at = await founderAtWork({ now: () => now })
  own = { workspaceSlug: at.workspaceSlug }
})
afterAll(() => at.close())

const lead = (title: string) => ({ ...emptySalesLead(now.toISOString()), title })
const add = (title: string) => at.founder.saveSalesRecord({ ...own, document: lead(title) })
const move = (recordId: string, expectedRevision: number, event: SalesMove) =>
  at.founder.moveSalesLead({ ...own, recordId, expectedRevision, event })

it('takes a lead through the pipeline, and keeps its history', async () => {
  const { id } = await add('Marina Ærø')
  const steps: [SalesMove, Record<string, unknown>][] = [
    [{ type: 'qualify' }, { stageId: 'qualified', dueDate: '2026-03-10' }],
    [
      { type: 'move', stageId: 'contacted' },
      { stageId: 'contacted', dueDate: '2026-03-13' },
    ],
    [{ type: 'no_response' }, { status: 'lost', lostReasonId: 'no_response', dueDate: null }],
    [{ type: 'reopen' }, { status: 'active', lostReasonId: null, stageId: 'contacted' }],
    [
      { type: 'move', stageId: 'won' },
      { stageId: 'won', dueDate: null },
    ],
  ]
  for (const [index, [event, expected]] of steps.entries())
    expect((await move(id, index + 1, event)).document).toMatchObject({ ...expected, revision: index + 2 })
  const { record } = await at.founder.getSalesRecord({ ...own, recordId: id })
  expect((record.document as { activities: { text: string }[] }).activities.map(one => one.text)).toEqual([
    'Moved to Qualified',
    'Moved to Contacted',
    'Lost: No response',
    'Reopened',
    'Moved to Won',
  ])
  await expect(move(id, 1, { type: 'reopen' })).rejects.toThrow(/^This changed/)
  await expect(move(id, 6, { type: 'qualify' })).rejects.toThrow(/newly found/)
})

it('keeps the day of an agreed call until somebody answers', async () => {
  const document = { ...lead('Skagen'), dueDate: '2026-03-12' }
  const { id } = await at.founder.saveSalesRecord({ ...own, document })
  const steps: [SalesMove, string][] = [
    [{ type: 'qualify' }, '2026-03-12'],
    [{ type: 'move', stageId: 'contacted' }, '2026-03-12'],
    [{ type: 'move', stageId: 'replied' }, '2026-03-10'],
  ]
  for (const [index, [event, dueDate]] of steps.entries())
    expect((await move(id, index + 1, event)).document).toMatchObject({ dueDate })
})

it('lists leads with what was written to them', async () => {
  const activity = (kind: 'sent' | 'reply', day: string) => ({
    id: day,
    kind,
    text: kind,
    at: `${day}T00:00:00Z`,
  })
  const activities = [
    activity('sent', '2026-03-01'),
    activity('sent', '2026-03-04'),
    activity('sent', '2026-03-06'),
    // Found in the mailbox only after the last message went out.
    activity('reply', '2026-03-05'),
  ]
  await at.founder.saveSalesRecord({ ...own, document: { ...lead('Asks'), activities } })
  const { leads } = await at.founder.listSalesRecords(own)
  expect(leads.find(one => one.title === 'Asks')).toMatchObject({
    touches: 3,
    replyTouch: 2,
    unansweredReply: true,
    lastReply: 'reply',
    lastActivityAt: '2026-03-06T00:00:00Z',
  })
})

it('says what a record lacks', async () => {
  await expect(add(' ')).rejects.toThrow('Give this record a name.')
})

it('takes what is no address for none, unless it stood there before', async () => {
  const document = { ...lead('Marina Anholt'), email: 'not a mail' }
  await expect(at.founder.saveSalesRecord({ ...own, document })).rejects.toThrow(/^Write the email address/)
  const { id: recordId, document: known } = await add('Marina Anholt')
  const change = (fields: Partial<SalesLead>, expectedRevision: number) =>
    at.founder.saveSalesRecord({
      ...own,
      recordId,
      expectedRevision,
      document: { ...(known as SalesLead), ...fields },
    })
  const { store } = at.services
  store.write(() =>
    store.run(
      `UPDATE sales_records SET document = json_set(document, '$.email', 'x') WHERE id = ?`,
      recordId,
    ),
  )
  await change({ email: 'x', notes: 'Berths' }, 1)
  await expect(change({ email: 'y' }, 2)).rejects.toThrow(/^Write the email address/)
})

it('has one pipeline, whose first stages stay', async () => {
  const { pipeline } = await at.founder.listSalesRecords(own)
  const save = (document: typeof pipeline.document, recordId?: string) =>
    at.founder.saveSalesRecord({ ...own, recordId, expectedRevision: document.revision, document })
  await expect(save(pipeline.document)).rejects.toThrow(/has its pipeline already/)
  const stages = [...pipeline.document.stages]
  await expect(save({ ...pipeline.document, stages: stages.toReversed() }, pipeline.id)).rejects.toThrow()
  stages.splice(4, 0, { id: 'trial', name: 'Trial' })
  await save({ ...pipeline.document, stages }, pipeline.id)
  const changed = (await at.founder.listSalesRecords(own)).pipeline
  expect(changed.document).toMatchObject({ revision: 2, stages })

  await expect(save({ ...changed.document, cadenceDays: [1e15] }, changed.id)).rejects.toThrow('ten years')
  const posing = { ...changed.document, kind: 'lead' } as never
  await expect(at.founder.saveSalesRecord({ ...own, document: posing })).rejects.toThrow()
  await at.founder.listSalesRecords(own)
})

it('keeps the day that was set for an offer when the lead moves on to a stage of the founder’s own', async () => {
  const { id: recordId, document } = (await at.founder.listSalesRecords(own)).pipeline
  const stages = document.stages.toSpliced(4, 0, { id: 'offer', name: 'Offer sent' })
  const { revision: expectedRevision } = document
  await at.founder.saveSalesRecord({ ...own, recordId, expectedRevision, document: { ...document, stages } })
  const dayAfterMove = async (dueDate: string, sentAt: string, chosenDay: string | null = null) => {
    const activities = [{ id: 'offer', kind: 'sent' as const, text: 'Offer', at: sentAt }]
    const offered = { ...lead('Samsø'), stageId: 'replied', dueDate, chosenDay, activities }
    const { id } = await at.founder.saveSalesRecord({ ...own, document: offered })
    return (await move(id, 1, { type: 'move', stageId: 'offer' })).document.dueDate
  }
  // The founder’s own day, the follow-up to what went out today, and that to an older message.
  expect(await dayAfterMove('2026-03-20', '2026-03-09T12:00:00Z', '2026-03-20')).toBe('2026-03-20')
  expect(await dayAfterMove('2026-03-13', now.toISOString())).toBe('2026-03-13')
  expect(await dayAfterMove('2026-03-12', '2026-03-09T12:00:00Z')).toBe('2026-03-10')
})

it('tells agents the founder’s own fields of a lead, and why it was lost, by their names', async () => {
  const { id: recordId, document } = (await at.founder.listSalesRecords(own)).pipeline
  const fields = [{ id: 'b7', name: 'Berths', type: 'number' as const }]
  const lostReasons = [...document.lostReasons, { id: 'c4', name: 'Too expensive' }]
  const { revision: expectedRevision } = document
  const pipeline = { ...document, fields, lostReasons, goal: { label: 'Guests', target: 900 } }
  await at.founder.saveSalesRecord({ ...own, recordId, expectedRevision, document: pipeline })
  const marstal = { ...lead('Marstal'), fields: { b7: 40 }, outcome: 120 }
  const { id } = await at.founder.saveSalesRecord({ ...own, document: marstal })
  await move(id, 1, { type: 'lost', lostReasonId: 'c4' })
  const { sessionId } = await at.founder.startMission({ ...own, objective: 'Sell' })
  const told = { stage: 'Found', lostReason: 'Too expensive', fields: { Berths: 40, Guests: 120 } }
  const read = (input: Record<string, unknown>) => at.agent.reports(sessionId, calls('read_sales', input))
  expect(await read({ recordId: id })).toMatchObject([told])
  expect(await read({ search: 'Marstal' })).toMatchObject([{ leads: [told] }])
})

it('tells whoever writes to a lead what its audience is offered', async () => {
  const audience = { title: 'Island harbours', offer: 'A free week in April' }
  const document = { ...emptySalesAudience(), ...audience }
  const { id: audienceId } = await at.founder.saveSalesRecord({ ...own, document })
  const ballen = { ...lead('Ballen'), audienceId }
  const { id: recordId } = await at.founder.saveSalesRecord({ ...own, document: ballen })
  await at.founder.sendSalesMessage({ ...own, recordId, message: 'Write to them.' })
  const talk = findTalk(at.services.store, recordId)!
  expect(salesContext(at.services.store, talk)?.text).toContain(audience.offer)
})

it('tells an agent the audience that it works for, and who is known already', async () => {
  const { id: audienceId } = await at.founder.saveSalesRecord({
    ...own,
    document: { ...emptySalesAudience(), title: 'Swedish marinas', brief: 'Between 20 and 200 berths' },
  })
  await at.founder.saveSalesRecord({ ...own, document: { ...lead('Marina Smögen'), audienceId } })
  const unfit = { ...lead('Boat hall'), audienceId, status: 'lost' as const, lostReasonId: 'not_a_fit' }
  await at.founder.saveSalesRecord({ ...own, document: unfit })
  const { id } = await at.founder.saveAutomation({
    ...own,
    enabled: false,
    config: {
      version: 2,
      name: 'Scout',
      engine: 'claude',
      model: 'claude-opus-5-5',
      guidance: 'Look.',
      kind: 'scheduled',
      cronExpression: '0 8 * * *',
      salesRecordId: audienceId,
    },
  })
  const { runId } = await at.founder.runAutomation({ ...own, id })
  const { turn } = await at.founder.claimRunnerWork({ executionId: runId, deviceId: 'sample' })
  expect(turn?.situation).toMatch(/Between 20 and 200 berths.*Boat hall.*Not a fit.*Marina Smögen/s)
})

it('lets no automation write over the founder’s letter, its address or notes, and keeps it when they ask for another one', async () => {
  const document = { ...emptySalesLead('2026-03-02T12:00:00Z'), title: 'Marina Smögen' }
  const { id: recordId } = await at.founder.saveSalesRecord({ ...own, document })
  const read = async () =>
    (await at.founder.getSalesRecord({ ...own, recordId })).record.document as SalesLead
  const config = {
    version: 2,
    name: 'Writer',
    engine: 'claude',
    model: 'claude-opus-5-5',
    guidance: 'Write to all.',
    kind: 'scheduled',
    cronExpression: '0 8 * * *',
  } as const
  const automation = await at.founder.saveAutomation({ ...own, enabled: false, config })
  const { runId } = await at.founder.runAutomation({ ...own, id: automation.id })
  const { conversationId } = await at.founder.getAutomationConversation({ ...own, runId })
  const draft = (text: string) => calls('save_lead', { recordId, draft: { subject: 'Hi', text } })
  await at.agent.reports(conversationId, draft('One'), draft('Two'))
  const { revision, activities, ...lead } = await read()
  expect(activities).toMatchObject([{ kind: 'draft', text: 'Two' }])
  const letter = { ...activities[0]!, text: 'Two, as I say it' }
  const known = {
    email: 'ada@smogen.example',
    notes: 'Ada pays by the month.',
    nextStep: 'Call at ten',
    // They didn’t come to it yesterday.
    dueDate: '2026-03-09',
  }
  const mine = { ...lead, ...known, revision, activities: [letter] }
  await at.founder.saveSalesRecord({ ...own, recordId, expectedRevision: revision, document: mine })
  const theirs = { email: 'eve@example.com', nextStep: 'Write again', notes: 'Has 40 berths.' }
  for (const found of Object.entries(theirs).map(one => Object.fromEntries([one]))) {
    const saves = at.agent.reports(conversationId, calls('save_lead', { recordId, ...found }))
    await expect(saves).rejects.toThrow('only the founder changes')
  }
  // Nobody agreed on its own.
  const other = calls('save_lead', { title: 'Marina Lysekil', nextStep: 'Write to them' })
  const [scouted] = (await at.agent.reports(conversationId, other)) as [{ recordId: string }]
  await move(scouted.recordId, 1, { type: 'qualify' })
  const call = calls('save_lead', { ...scouted, nextStep: 'Call after a week' })
  await at.agent.reports(conversationId, call)
  // Who presses an answer on a card asks for no other letter.
  const input = { questions: [{ question: 'Who signs?' }] }
  const asks = { kind: 'prompt', id: 'signs', asks: 'question', toolName: 'Ask', input } as const
  await at.agent.reports(conversationId, asks)
  await at.founder.answerRunPrompt({ id: 'signs', decision: 'allow', answers: { 'Who signs?': 'Ada' } })
  const refused = await at.agent
    .reports(conversationId, draft('Three'))
    .catch((cause: Error) => cause.message)
  expect(refused).toMatch(/founder is writing this/)
  await at.founder.replyToAutomation({ ...own, runId, message: 'Make it shorter.' })
  await at.agent.reports(conversationId, draft('Short'))
  expect((await read()).activities).toMatchObject([
    { kind: 'note', text: 'Your draft before this one:\nTwo, as I say it' },
    { kind: 'draft', text: 'Short' },
  ])
  await at.agent.reports(conversationId, calls('save_lead', { recordId, ...theirs }))
  expect((await read()).activities.at(-1)).toMatchObject({
    kind: 'note',
    text: 'What stood here before:\nada@smogen.example\nCall at ten\nAda pays by the month.',
  })
})

it('leaves no lead in a stage that is gone, and moves none by saving it', async () => {
  const { pipeline } = await at.founder.listSalesRecords(own)
  const { id } = await add('Stands in a trial')
  await move(id, 1, { type: 'move', stageId: 'trial' })
  const stages = pipeline.document.stages.filter(stage => stage.id !== 'trial')
  const { revision } = pipeline.document
  await expect(
    at.founder.saveSalesRecord({
      ...own,
      recordId: pipeline.id,
      expectedRevision: revision,
      document: { ...pipeline.document, stages },
    }),
  ).rejects.toThrow('Leads stand in Trial. Move them first.')
  const saved = await at.founder.saveSalesRecord({
    ...own,
    recordId: id,
    expectedRevision: 2,
    document: { ...lead('Renamed'), stageId: 'won' },
  })
  expect(saved.document).toMatchObject({ title: 'Renamed', stageId: 'trial' })
})

it('has an agent’s new lead in the currency that the founder last sold in', async () => {
  const { id: recordId } = await add('Scouts')
  const priced = { ...lead('Club'), valueCents: 4900, currency: 'EUR' }
  await at.founder.saveSalesRecord({ ...own, document: priced, requestId: 'priced' })
  await at.founder.sendSalesMessage({ ...own, recordId, message: 'Find some.', model: 'claude-opus-5-5' })
  const talk = findTalk(at.services.store, recordId)!
  await at.agent.reports(talk.id, calls('save_lead', { title: 'Marina Koster' }))
  const { leads } = await at.founder.listSalesRecords(own)
  expect(leads.find(({ title }) => title === 'Marina Koster')).toMatchObject({ currency: 'EUR' })
})

it('puts each person on record once, and people of one name beside each other', async () => {
  const { id: recordId } = await add('Scouts')
  await at.founder.sendSalesMessage({ ...own, recordId, message: 'Find some.', model: 'claude-opus-5-5' })
  const talk = findTalk(at.services.store, recordId)!
  const save = async (lead: Record<string, unknown>): Promise<string> => {
    const [said] = await at.agent
      .reports(talk.id, calls('save_lead', lead))
      .catch((cause: Error) => [cause.message])
    return JSON.stringify(said)
  }
  const all = async () =>
    (await at.founder.listSalesRecords(own)).leads.filter(({ title }) => title === 'Eva Berg')
  await save({
    title: 'Eva Berg',
    email: 'eva.berg@gmail.com',
    handles: [{ platform: 'x', handle: '@evab' }],
  })
  const [eva] = await all()
  for (const same of [
    { title: 'Berg Boats', email: 'evaberg@gmail.com' },
    { title: 'E. Berg', handles: [{ platform: 'x', handle: 'https://x.com/EvaB' }] },
    { title: 'Eva B.', handles: [{ platform: 'Twitter', handle: 'evab' }] },
  ])
    expect(await save(same)).toContain(`on record already as ${eva!.id}`)
  const namesake = { title: 'Eva Berg', email: 'eva@other.example' }
  expect(await save(namesake)).toContain('if it is somebody else')
  await save({ ...namesake, others: [eva!.id] })
  const [other] = await all()
  expect(other).toMatchObject(namesake)
  expect(await save({ recordId: other!.id, email: 'eva.berg@gmail.com' })).toContain(eva!.id)
  await save({ recordId: other!.id, email: 'eva@other.example', notes: 'Has two boats' })
  expect((await all()).map(({ email, note }) => [email, note])).toEqual([
    ['eva@other.example', 'Has two boats'],
    ['eva.berg@gmail.com', ''],
  ])
  const olle = { company: 'Ek Boats', contactName: 'Olle Ek' }
  await save({ ...olle, title: 'Ek Boats', email: 'olle.ek@ek.example' })
  expect(await save({ ...olle, title: 'Olle Ek', email: 'olle@ek.example' })).toContain('if it is somebody')
  const ltd = { title: 'Ek Boats Ltd', company: 'Ek Boats Ltd', contactName: 'Olle Ek' }
  expect(await save({ ...ltd, email: 'o.ek@ek.example' })).toContain('if it is somebody')
  await save({ title: 'Bea Ask', company: 'Ask Sails', handles: [{ platform: 'x', handle: 'bea_ask' }] })
  expect(await save({ title: 'Ask Sails', email: 'hej@ask.example' })).toContain('if it is somebody')
  await save({ title: 'Wulf Painters Ltd', email: 'd.wulf@wulf.example' })
  expect(await save({ title: 'Painters Wulf', email: 'info@wulf.example' })).toContain('if it is somebody')
  await save({ title: 'Eva Moe', company: 'Waldorfschule Lübeck', email: 'moe@waldorf-hl.example' })
  expect(await save({ title: 'Waldorfschule', email: 'office@waldorf-hl.example' })).toContain(
    'if it is somebody',
  )
  await save({ title: 'Bäckerei Böhm GmbH', email: 'a.boehm@baeckerei-boehm.example' })
  expect(await save({ title: 'Böhm', email: 'info@baeckerei-boehm.example' })).toContain('if it is somebody')
  await save({ title: 'Lind Painters', email: 'lind@everybody.example' })
  expect(await save({ title: 'Moe Painters', email: 'moe@everybody.example' })).toContain('recordId')
  // The founder's form takes no other, and would hold back whatever they change beside it.
  expect(await save({ title: 'Ek Sails', website: 'ek.example' })).toContain('URL')
})

it('lets the sales agent add to a lead, beside what the founder keeps', async () => {
  const { id: recordId } = await add('Marina Kosterhavet')
  await at.founder.sendSalesMessage({ ...own, recordId, message: 'Write to them.', model: 'claude-opus-5-5' })
  const talk = findTalk(at.services.store, recordId)!
  expect(givenTo(at.services.store, talk).instructions).toContain('Write for customers')
  const [twin] = await at.agent
    .reports(talk.id, calls('save_lead', { title: 'marina kosterhavet' }))
    .catch((cause: Error) => [cause.message])
  expect(twin).toMatch(/on record already/)
  // Taken in silence, it would tell the founder that they will be reminded.
  const [dated] = await at.agent
    .reports(talk.id, calls('save_lead', { recordId, dueDate: '2026-04-01' }))
    .catch((cause: Error) => [cause.message])
  expect(dated).toMatch(/dueDate/)
  const draft = (text: string) => calls('save_lead', { recordId, draft: { subject: 'Hi', text } })
  await at.agent.reports(talk.id, draft('One'), draft('Two'), says('Done.'))
  const read = () => at.founder.getSalesRecord({ ...own, recordId })
  expect((await read()).record.document).toMatchObject({
    title: 'Marina Kosterhavet',
    stageId: 'found',
    activities: [{ kind: 'draft', text: 'Two' }],
  })
  const lead = (await read()).record.document as SalesLead
  const activities = lead.activities.map(one => ({ ...one, sendingSince: one.at }))
  const maybeSent = { ...lead, activities }
  await at.founder.saveSalesRecord({ ...own, recordId, expectedRevision: lead.revision, document: maybeSent })
  const [refused] = await at.agent.reports(talk.id, draft('Three')).catch((cause: Error) => [cause.message])
  expect(refused).toMatch(/may have gone out/)
  const [run] = (await read()).talk.runs
  expect(run).toMatchObject({ status: 'Running', messages: [{ text: 'Write to them.' }, { text: 'Done.' }] })
  await at.founder.stopSalesRun({ ...own, recordId, runId: run!.id })
  expect((await read()).talk.runs).toMatchObject([{ status: 'Stopped' }])

  await at.founder.sendSalesMessage({ ...own, recordId, message: 'Go on.', model: 'gpt-6.2-sol' })
  expect((await read()).talk).toMatchObject({ runs: [{}, {}], selection: { engine: 'codex' } })
})

it('says where the letter to a lead stands that isn’t due', async () => {
  const { recordId } = await at.founder.getSalesChat(own)
  await at.founder.sendSalesMessage({ ...own, recordId, message: 'Invite both.', model: 'claude-opus-5-5' })
  const talk = findTalk(at.services.store, recordId)!
  const invite = async (id: string) => {
    const letter = { recordId: id, draft: { subject: 'Open day', text: 'Do come.' } }
    const [saved] = await at.agent.reports(talk.id, calls('save_lead', letter))
    return saved
  }
  const [fresh, later] = [await add('Marina Grebbestad'), await add('Marina Fjällbacka')]
  await move(later.id, 1, { type: 'move', stageId: 'contacted' })
  expect(await invite(fresh.id)).toEqual({ recordId: fresh.id })
  expect(await invite(later.id)).toMatchObject({ draft: expect.stringContaining('Sales → Leads') })
  // Whoever was won never comes up there.
  const customer = await add('Marina Smögen')
  await move(customer.id, 1, { type: 'move', stageId: 'won' })
  expect(await invite(customer.id)).toMatchObject({ draft: expect.not.stringContaining('due') })
})

it('tells other agents which audiences there are', async () => {
  const document = { ...emptySalesAudience(), title: 'Sailing schools' }
  const { id } = await at.founder.saveSalesRecord({ ...own, document })
  const { sessionId } = await at.founder.startMission({ ...own, objective: 'Post for sailing schools' })
  const [found] = await at.agent.reports(sessionId, calls('read_sales', { search: 'school' }))
  const audiences = expect.arrayContaining([{ recordId: id, title: 'Sailing schools', status: 'active' }])
  expect(found).toMatchObject({ total: 0, audiences })
})

it('tells the agent all audiences when the talk is about them', async () => {
  const document = { ...emptySalesAudience(), title: 'Clubs', notes: 'Ada knows many.' }
  await at.founder.saveSalesRecord({ ...own, document })
  const { recordId } = await at.founder.getSalesChat(own)
  await at.founder.sendSalesMessage({ ...own, recordId, message: 'Add hotels.' })
  const talk = findTalk(at.services.store, recordId)!
  await at.agent.reports(talk.id, calls('save_audience', { title: 'Harbour hotels', category: 'Hotels' }))
  expect(salesContext(at.services.store, talk)?.text).toMatch(
    // Else it would write its own notes over theirs.
    /Harbour hotels.*Ada knows many.*Swedish marinas/s,
  )
  await at.agent.ends(talk.id)
  const { items } = await at.founder.listNotifications({ workspaceId: at.workspace.id })
  expect(items[0]).toMatchObject({ title: 'Audiences', route: '/sales?tab=audiences' })
})

it('writes over no words of an audience that the founder changed while its agent looked', async () => {
  const audience = { ...emptySalesAudience(), title: 'Guest harbours', brief: 'With 40 berths.' }
  const { id: recordId, document } = await at.founder.saveSalesRecord({ ...own, document: audience })
  await at.founder.sendSalesMessage({ ...own, recordId, message: 'Find some.' })
  const talk = findTalk(at.services.store, recordId)!
  const save = (brief: string, revision?: number) =>
    at.agent.reports(talk.id, calls('save_audience', { recordId, brief, revision }))
  await save('With 40 berths, no chains.')
  const corrected = { ...audience, brief: 'With 40 berths, no chains. Not in Norway.' }
  await at.founder.saveSalesRecord({
    ...own,
    recordId,
    expectedRevision: document.revision + 1,
    document: corrected,
  })
  await expect(save('With 40 berths, no clubs.')).rejects.toThrow(/with the revision 3: .*Not in Norway/)
  await save('With 40 berths, no clubs. Not in Norway.', 3)
  await save('With 50 berths, no clubs. Not in Norway.')
})

it('asks no more about a domain that others share, such as a city’s schools', async () => {
  const { id: recordId } = await add('List')
  await at.founder.sendSalesMessage({ ...own, recordId, message: 'Add them.', model: 'claude-opus-5-5' })
  const talk = findTalk(at.services.store, recordId)!
  const others: string[] = []
  for (const name of ['Roland', 'Weser', 'Domshof', 'Schnoor', 'Findorff']) {
    const school = { title: `${name} School Bremen`, email: `${name}@schools.bremen.example`, others }
    const [saved] = await at.agent.reports(talk.id, calls('save_lead', school))
    if (others.length < 2) others.push((saved as { recordId: string }).recordId)
  }
  expect(others).toHaveLength(2)
})
