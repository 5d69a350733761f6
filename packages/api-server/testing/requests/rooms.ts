import { emptyWorkDocument } from '@quorvane/operating-contracts'
import { calls } from '../../sample/sample-agent.ts'
import { measureOf, observationOfMeasures } from '../observation-config.ts'
import type { Company, Requests } from './company.ts'

async function metricOf({ initiative, services }: Company) {
  const metric = {
    label: 'Berths',
    description: '',
    goodDirection: 'up',
    aggregation: 'total',
    format: 'count',
  }
  const observedAt = services.store.now().toISOString()
  const { answers } = await initiative(
    calls('record_reading', { metric, value: 1, observedAt, source: 'the pier' }),
  )
  return (answers[0] as { metricId: string }).metricId
}

async function discussion({ founder, own }: Company) {
  const said = { title: 'Prices', openingMessage: 'Are we too cheap?', requestId: 'prices' }
  const { sessionId } = await founder.startWorkspaceDiscussion({ ...own, ...said })
  return founder.getMission({ sessionId })
}

async function design({ initiative, agent }: Company) {
  const { answers } = await initiative(calls('request_design', { title: 'Board', prompt: 'Berths' }))
  const { jobId } = answers[0] as { jobId: string }
  await agent.begins(jobId)
  return jobId
}

async function observation({ founder, own }: Company) {
  const config = observationOfMeasures([measureOf()])
  const { id } = await founder.saveObservation({ ...own, config })
  return { ...own, id }
}

export const ofRooms: Requests = {
  async finishWorkspaceSetup({ founder, agent, own }) {
    const { sessionId } = await founder.startWorkspaceSetup(own)
    const profile = { title: 'Harbour', type: 'company_profile', content: 'Lets berths.' }
    await agent.reports(sessionId, calls('save_document', profile))
    return own
  },
  async startWorkspaceSetupBuild({ founder, agent, own }) {
    const { sessionId: missionId } = await founder.startWorkspaceSetup(own)
    const brief = { title: 'Read bookings', capability: 'sales', brief: 'Offer them as a tool.' }
    await agent.reports(missionId, calls('save_setup_brief', brief))
    const setup = await founder.getWorkspaceSetup({ ...own, conversationId: missionId })
    const { artifactId, versionId } = setup!.briefs[0]!
    return {
      ...own,
      missionId,
      capability: 'sales',
      briefArtifactId: artifactId,
      briefVersionId: versionId,
      workingDirectory: '/code',
      engine: 'claude',
      model: 'claude-opus-5-5',
      requestId: 'build',
    }
  },
  async promoteDiscussionIdea(company) {
    const { id, messages } = await discussion(company)
    return {
      ...company.own,
      discussionId: id,
      sourceMessageIds: [messages[0]!.id],
      title: 'Prices by length',
      description: 'Long boats pay more.',
      capability: 'product',
      destination: 'opportunity',
      requestId: 'idea',
    }
  },
  async updateWorkspaceDiscussion(company) {
    const { id: sessionId, updatedAt } = await discussion(company)
    return { ...company.own, sessionId, expectedUpdatedAt: updatedAt, title: 'Berths' }
  },
  async switchSessionDevice({ founder, initiative }) {
    const device = { deviceId: 'cloud', name: 'Cloud', kind: 'cloud', appVersion: '0.1.0' } as const
    const work = await founder.onRunnerWork({ ...device, capabilities: ['agent'] })
    await work[Symbol.asyncIterator]().next()
    return { sessionId: (await initiative()).sessionId, device: 'cloud' }
  },
  async markInitiativeReleased({ initiative, agent, services: { store } }) {
    const { sessionId } = await initiative()
    store.write(() => store.run(`UPDATE conversations SET stage = 'Verifying' WHERE id = ?`, sessionId))
    await agent.ends(sessionId)
    return { missionId: sessionId }
  },
  /** With a design to look at, closed and taken up again before. */
  async resolveMission({ founder, agent, initiative }) {
    const { sessionId, answers } = await initiative(
      calls('request_design', { title: 'Board', prompt: 'Berths' }),
    )
    await agent.designs((answers[0] as { jobId: string }).jobId, 'board', 'A board')
    await founder.closeMission({ sessionId })
    await founder.steerMission({ sessionId, content: 'Go on' })
    return { sessionId, verdict: 'met', summary: 'All are taken.' }
  },
  async withdrawMissionMessage({ founder, initiative }) {
    const { sessionId } = await initiative({ kind: 'message', id: crypto.randomUUID(), content: 'Ahoy' })
    await founder.steerMission({ sessionId, content: 'Only for July' })
    const { queued } = await founder.getMission({ sessionId })
    return { sessionId, messageId: queued.at(-1)!.id }
  },
  async answerRunPrompt({ initiative }) {
    const id = crypto.randomUUID()
    await initiative({ kind: 'prompt', id, asks: 'question', toolName: 'ask', input: { question: 'Why?' } })
    return { id, decision: 'allow', answers: {} }
  },
  async callRunnerTool({ founder, initiative }) {
    const { sessionId } = await initiative({ kind: 'message', id: crypto.randomUUID(), content: 'Ahoy' })
    const { run } = await founder.getMission({ sessionId })
    const input = { title: 'Berths', content: 'All are free.' }
    return { executionId: run!.id, callId: 'one', name: 'save_document', input }
  },
  async retryInitiativeDesign(company) {
    const jobId = await design(company)
    const outcome = { kind: 'failed', message: 'Your plan is used up.' } as const
    await company.founder.answerRunnerWork({ executionId: jobId, outcome })
    return { jobId }
  },
  async deliverRunnerDesign(company) {
    const jobId = await design(company)
    const result = {
      success: true,
      projectId: 'board',
      summary: 'A board',
      handoff: { checkpoint: 1 },
    } as const
    return { jobId, executionId: jobId, result }
  },
  async refreshInsights(company) {
    const period = { start: '2026-01-01T00:00:00Z', end: '2026-01-08T00:00:00Z', timezone: 'UTC' }
    return { ...company.own, group: 'all', query: { metricIds: [await metricOf(company)], period } }
  },
  pinInsight: async company => ({ ...company.own, metricId: await metricOf(company), pinned: true }),
  saveObservation: async ({ own }) => ({ ...own, config: observationOfMeasures([measureOf()]) }),
  checkObservation: observation,
  async sendObservationMessage(company) {
    const { founder } = company
    const observed = await observation(company)
    await founder.checkObservation(observed)
    const { currentRun } = await founder.getObservation(observed)
    return { ...observed, runId: currentRun!.id, message: 'Why so few?' }
  },
  async saveWorkItem({ own }) {
    return { ...own, document: { ...emptyWorkDocument(), title: 'Paint the pier' } }
  },
  async decideConversationGoal({ founder, own, initiative }) {
    const { sessionId: missionId } = await initiative()
    const goal = { state: 'planned', nextStep: '', proposedBy: 'agent', kept: false } as const
    const document = { ...emptyWorkDocument(), title: 'Fill June', missionId, goal }
    return { ...own, id: (await founder.saveWorkItem({ ...own, document })).id, decision: 'keep' }
  },
}
