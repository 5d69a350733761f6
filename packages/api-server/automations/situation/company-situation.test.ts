import { emptySalesLead } from '@quorvane/operating-contracts'
import { expect, it } from 'vitest'
import { receiveCase } from '../../cases/receive-case.ts'
import { type ConversationRow, conversationById } from '../../conversations/conversation.ts'
import { initiativeSituation } from '../../initiatives/situation.ts'
import { agreeOnPlan } from '../../sample/agree-on-plan.ts'
import { calls, type Entry } from '../../sample/sample-agent.ts'
import { filmBrief } from '../../testing/film-brief.ts'
import { founderAtWork } from '../../testing/founder-at-work.ts'
import { companySituation } from './company-situation.ts'

it('tells who writes the brief what waits for the founder without a decision', async () => {
  const { services, founder, agent, workspace, workspaceSlug, close } = await founderAtWork()
  const { sessionId } = await founder.startMission({ workspaceSlug, objective: 'Third harbour' })
  const use = async (...entries: Entry[]) =>
    (await agent.reports(sessionId, ...entries)) as { artifactId: string }[]
  const [plan] = await use(calls('save_document', { title: 'Plan', content: 'x' }))
  await use(
    calls('save_task', { fields: { title: 'Call the harbour master', executor: 'founder' } }),
    calls('propose_plan', { target: 'x', closeCondition: 'y', plan: plan!.artifactId }),
  )
  const [waiting] = await founder.listDecisionQueue({ workspaceSlug })
  if (waiting?.kind !== 'action') throw new Error('No plan waits.')
  const { id: actionId, actionHash: expectedActionHash } = waiting
  await founder.decideAction({ actionId, decision: 'approve', expectedActionHash })
  // The next turn hears of the approval.
  await agent.ends(sessionId)
  await use(
    calls('plan_observation', {
      name: 'Berths let',
      question: 'Do they fill?',
      measures: [{ label: 'Berths', role: 'outcome' }],
    }),
    calls('plan_automation', { name: 'Berth list', guidance: 'Write it.', schedule: '0 8 * * 1' }),
    calls('await_reply', {}),
  )
  await agent.ends(sessionId)
  const build = await founder.startBuildSession({ workspaceSlug, objective: 'Paint the quay' })
  await agent.reports(build.sessionId, calls('await_reply', {}))
  await agent.ends(build.sessionId)
  const { runId } = await founder.createCreativeRun({ workspaceSlug, brief: filmBrief, requestKey: 'film' })
  await founder.resumeCreativeRun({ workspaceSlug, runId, expectedRevision: 0 })
  await agent.ends(runId, 'Codex stopped.')
  const at = services.store.now().toISOString()
  const said = (kind: 'sent' | 'reply') => ({ id: kind, kind, text: 'Hello', at })
  const activities = [said('sent'), said('reply')]
  const lead = { ...emptySalesLead(at), title: 'Eva Berg', nextStep: 'Show the berth', activities }
  const { id: leadId } = await founder.saveSalesRecord({ workspaceSlug, document: lead })
  await founder.saveSalesRecord({ workspaceSlug, document: { ...lead, title: 'Per Holm', activities: [] } })
  const messages = [{ author: 'customer', content: 'Two boats', at: '2026-03-01T00:00:00Z' }]
  const letter = { title: 'Berths', customerRef: 'Åsa', topic: '', messages }
  services.store.write(touch => receiveCase(services.store, touch, workspace.id, letter))
  const told = companySituation(services.store, { workspace_id: workspace.id } as ConversationRow)!.text
  expect(told).toContain('[1 case of customers](/operations)')
  expect(told).toContain(`(/initiatives/${sessionId}): answer its agent`)
  expect(told).toContain('- The Build “Paint the quay”: answer its agent')
  expect(told).toContain('own task “Call the harbour master”')
  expect(told).toMatch(/\[Berths let\]\(\/observe\/\S+\): not started/)
  expect(told).toMatch(/\[Berth list\]\(\/automations\/\S+\): off/)
  const { text } = initiativeSituation(services.store, conversationById(services.store, sessionId))!
  expect(text).toContain('Berths let (observation): not started')
  expect(told).toContain(`[Eva Berg](/sales/${leadId}): answered`)
  expect(told).toContain('; next step on record: Show the berth')
  expect(told).toContain('1 to review')
  expect(told).toContain(`(/video/runs/${runId}): Codex stopped.`)
  await close()
})

it('tells who writes the brief of a question also while a decision of its initiative waits', async () => {
  const { services, founder, agent, workspace, workspaceSlug, close } = await founderAtWork()
  const { sessionId } = await founder.startMission({ workspaceSlug, objective: 'Third harbour' })
  const [plan] = (await agent.reports(
    sessionId,
    calls('save_document', { title: 'Plan', content: 'x' }),
  )) as { artifactId: string }[]
  await agent.reports(
    sessionId,
    calls('save_task', { fields: { title: 'Count the berths' } }),
    calls('propose_plan', { target: 'x', closeCondition: 'y', plan: plan!.artifactId }),
    calls('await_reply', {}),
  )
  await agent.ends(sessionId)
  const told = companySituation(services.store, { workspace_id: workspace.id } as ConversationRow)!.text
  expect(told).toContain('under Decisions:\n- Review Initiative Plan')
  expect(told.split(`(/initiatives/${sessionId}): answer its agent`)).toHaveLength(2)
  await close()
})

it('tells who writes the brief of a plan that nobody goes on with', async () => {
  const { services, founder, agent, workspace, workspaceSlug, close } = await founderAtWork()
  const { sessionId } = await founder.startMission({ workspaceSlug, objective: 'Third harbour' })
  const [plan, task] = (await agent.reports(
    sessionId,
    calls('save_document', { title: 'Plan', content: 'x' }),
    calls('save_task', { fields: { title: 'Count the berths', executor: 'initiative' } }),
  )) as { artifactId: string; taskId: string }[]
  await agent.reports(
    sessionId,
    calls('propose_plan', { target: 'x', closeCondition: 'y', plan: plan!.artifactId }),
  )
  const told = () => companySituation(services.store, { workspace_id: workspace.id } as ConversationRow)!.text
  const [waiting] = await founder.listDecisionQueue({ workspaceSlug })
  if (waiting?.kind !== 'action') throw new Error('No plan waits.')
  const { id: actionId, actionHash: expectedActionHash } = waiting
  const { text } = initiativeSituation(services.store, conversationById(services.store, sessionId))!
  expect(text).toContain(`- a plan (proposal ${actionId})`)
  await founder.decideAction({ actionId, decision: 'approve', expectedActionHash })
  await agent.ends(sessionId)
  expect(told()).toContain('and finds under CIC, the first screen: nothing')
  // The turn that hears of the approval ends without a word of what comes next.
  await agent.ends(sessionId)
  expect(told()).toContain(`(/initiatives/${sessionId}): say how to go on`)
  for (let later = 0; later < 40; later++) await founder.startMission({ workspaceSlug, objective: 'Later' })
  expect(told()).toContain(`(/initiatives/${sessionId}): say how to go on`)
  // They said it.
  await founder.steerMission({ sessionId, content: 'Let’s wait and see who calls.' })
  await agent.ends(sessionId)
  expect(told()).not.toContain('say how to go on')
  const others: [said: string, ...done: Entry[]][] = [
    ['What is left?'],
    ['Go on.', { kind: 'message', id: 'asks', content: 'Which side first?' }],
    ['Go on.', calls('save_document', { title: 'North side', content: '12 berths' })],
    ['Go on.', calls('save_task', { taskId: task!.taskId, fields: { status: 'in_progress' } })],
  ]
  for (const [content, ...done] of others) {
    await founder.steerMission({ sessionId, content })
    await agent.reports(sessionId, ...done)
    await agent.ends(sessionId)
    expect(told()).toContain(`(/initiatives/${sessionId}): say how to go on`)
  }
  await founder.steerMission({ sessionId, content: 'Go on.' })
  await agent.reports(sessionId, calls('propose_build', { taskId: task!.taskId }))
  await agent.ends(sessionId)
  const [build] = await founder.listDecisionQueue({ workspaceSlug })
  if (build?.kind !== 'action') throw new Error('No Build waits.')
  const { id, actionHash } = build
  await founder.decideAction({ actionId: id, decision: 'reject', expectedActionHash: actionHash })
  expect(told()).toContain(`(/initiatives/${sessionId}): say how to go on`)
  const begun = { missionId: sessionId, taskId: task!.taskId, objective: 'Count the berths' }
  const { sessionId: buildId } = await founder.startBuildSession({ workspaceSlug, ...begun })
  await founder.steerMission({ sessionId, content: 'Have it count the small ones, too.' })
  await agent.ends(sessionId)
  await founder.stopMission({ sessionId: buildId })
  expect(told()).toContain(`(/initiatives/${sessionId}): say how to go on`)
  // Only their own message there sets it going again.
  await founder.steerMission({ sessionId, content: 'And the very small ones. Go on.' })
  const toolName = 'quorvane/propose_build'
  await agent.reports(sessionId, { kind: 'event', id: 'tried', type: 'tool_call', title: 'Build', toolName })
  await agent.ends(sessionId)
  expect(told()).toContain(`(/initiatives/${sessionId}): say how to go on`)
  await founder.steerMission({ sessionId, content: 'Go on.' })
  const edits = [{ op: 'archive', taskId: task!.taskId }]
  await agent.reports(sessionId, calls('propose_plan_change', { summary: 'Count no berths', edits }))
  await agent.ends(sessionId)
  await founder.steerMission({ sessionId, content: 'No, we count them.' })
  await agent.ends(sessionId)
  const [change] = await founder.listDecisionQueue({ workspaceSlug })
  if (change?.kind !== 'action') throw new Error('No change waits.')
  await founder.decideAction({ actionId: change.id, decision: 'reject' })
  expect(told()).toContain(`(/initiatives/${sessionId}): say how to go on`)
  await founder.resolveMission({ sessionId, verdict: 'inconclusive', summary: 'Winter came.' })
  await founder.steerMission({ sessionId, content: 'Spring is here. Go on.' })
  const again = await founder.startBuildSession({ workspaceSlug, ...begun })
  await agent.ends(sessionId)
  await founder.stopMission(again)
  expect(told()).toContain(`(/initiatives/${sessionId}): say how to go on`)
  await close()
})

it('lets a plan rest by words that come while its agent hears of a decision', async () => {
  let today = '2026-03-02'
  const at = await founderAtWork({ now: () => new Date(today) })
  const { founder, agent, workspaceSlug } = at
  const { sessionId } = await founder.startMission({ workspaceSlug, objective: 'Third harbour' })
  const [task] = await agent.reports(sessionId, calls('save_task', { fields: { title: 'Paint the quay' } }))
  await agreeOnPlan(at, sessionId, { title: 'Plan', content: 'x', target: 'x', closeCondition: 'y' })
  const { taskId } = task as { taskId: string }
  const [build] = await agent.reports(sessionId, calls('propose_build', { taskId }))
  await agent.ends(sessionId)
  today = '2026-03-03'
  const { actionId } = build as { actionId: string }
  await founder.decideAction({ actionId, decision: 'reject', reason: 'Not before the fair.' })
  await agent.reports(sessionId)
  await founder.steerMission({ sessionId, content: 'Let’s wait and see who comes.' })
  const { run } = await founder.getMission({ sessionId })
  await founder.takeRunnerMessages({ executionId: run!.id })
  await agent.ends(sessionId)
  const [initiative] = await founder.listMissionBoard({ workspaceSlug })
  expect(initiative!.restsSince).not.toBeNull()
  await at.close()
})

it('asks the founder for nothing where work goes on by itself once its device is back', async () => {
  const at = await founderAtWork()
  const { services, founder, agent, workspace, workspaceSlug } = at
  const { sessionId } = await founder.startMission({ workspaceSlug, objective: 'Third harbour' })
  const [task] = (await agent.reports(
    sessionId,
    calls('save_task', { fields: { title: 'Paint the quay' } }),
  )) as [{ taskId: string }]
  await agreeOnPlan(at, sessionId, { title: 'Plan', content: 'x', target: 'x', closeCondition: 'y' })
  await agent.ends(sessionId)
  const build = { workspaceSlug, objective: 'Paint the quay', missionId: sessionId, taskId: task.taskId }
  const { sessionId: buildId } = await founder.startBuildSession(build)
  const breaksOff = async (id: string, reason?: 'device-gone') => {
    await agent.reports(id)
    const executionId = (await founder.getMission({ sessionId: id })).run!.id
    const outcome = { kind: 'failed' as const, message: 'It broke off.', reason }
    await founder.answerRunnerWork({ executionId, outcome })
  }
  const told = () => companySituation(services.store, { workspace_id: workspace.id } as ConversationRow)!.text
  await breaksOff(buildId, 'device-gone')
  expect(told()).toContain('and finds under CIC, the first screen: nothing')
  await founder.steerMission({ sessionId, content: 'Go on' })
  await breaksOff(sessionId, 'device-gone')
  expect(told()).toContain('and finds under CIC, the first screen: nothing')

  for (const id of [buildId, sessionId]) {
    await founder.steerMission({ sessionId: id, content: 'Go on' })
    await breaksOff(id)
  }
  expect(told()).toContain(`(/initiatives/${sessionId}): see why its latest turn failed`)
  expect(told()).toContain('The Build “Paint the quay”: see why it failed')
  await at.close()
})

it('names an initiative that is under way also beneath many later talks, and says how many it leaves out', async () => {
  const { services, founder, workspace, workspaceSlug, close } = await founderAtWork()
  const { sessionId } = await founder.startMission({ workspaceSlug, objective: 'Third harbour' })
  for (let nth = 0; nth < 42; nth++) {
    const talk = { title: `Question ${nth}`, openingMessage: 'How many berths?', requestId: `talk-${nth}` }
    await founder.startWorkspaceDiscussion({ workspaceSlug, ...talk })
  }
  const told = companySituation(services.store, { workspace_id: workspace.id } as ConversationRow)!.text
  expect(told).toContain(`- [Third harbour](/initiatives/${sessionId}), changed`)
  expect(told).toContain('- 2 more that changed before')
  await close()
})
