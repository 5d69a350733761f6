import { emptySalesLead, insightQuery } from '@quorvane/operating-contracts'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { mapMissionDetail } from '../../../src/renderer/data/initiative-room.model.ts'
import { mapBoardMission } from '../../../src/renderer/data/initiatives.model.ts'
import { receiveCase } from '../cases/receive-case.ts'
import type { LinkKind } from '../conversations/records.ts'
import { saveSnapshot } from '../insights/insight-snapshot.ts'
import { agreeOnPlan } from '../sample/agree-on-plan.ts'
import { approvedDesign } from '../sample/approved-design.ts'
import { keepSampleFile } from '../sample/keep-media.ts'
import { calls } from '../sample/sample-agent.ts'
import { type FounderAtWork, founderAtWork } from '../testing/founder-at-work.ts'
import { greyPicture } from '../testing/grey-picture.ts'

let at: FounderAtWork
let own: { workspaceSlug: string }
beforeAll(async () => {
  at = await founderAtWork()
  own = { workspaceSlug: at.workspaceSlug }
})
afterAll(() => at.close())

type Origin = Partial<Parameters<FounderAtWork['founder']['startMission']>[0]>
const start = async (from: Origin = {}) =>
  (await at.founder.startMission({ ...own, objective: 'Sell tea', ...from })).sessionId

const use = async <Answer>(sessionId: string, name: string, input: Record<string, unknown>) =>
  (await at.agent.reports(sessionId, calls(name, input)))[0] as Answer

/** What the initiative's room shows. */
const room = async (sessionId: string) => mapMissionDetail(await at.founder.getMission({ sessionId }))
const shownAs = async (sessionId: string, kind: string) =>
  (await room(sessionId)).artifacts.filter(one => one.kind === kind)

/** What its agent is given with its next turn. */
async function told(sessionId: string) {
  const { run } = await at.founder.getMission({ sessionId })
  return (await at.founder.claimRunnerWork({ executionId: run!.id, deviceId: 'sample' })).turn!.situation
}

async function document(linkKind: LinkKind, kind: string): Promise<Road> {
  const sessionId = await start()
  const saved = { title: 'Tea', content: 'Green.', linkKind }
  const { artifactId } = await use<{ artifactId: string }>(sessionId, 'save_document', saved)
  return { made: artifactId, read: await shownAs(sessionId, kind) }
}

async function picture(title: string) {
  const kept = await keepSampleFile(at.services.store, at.workspace.id, await greyPicture())
  return (await at.founder.uploadMedia({ ...own, title, storageKey: kept.key, mimeType: kept.mimeType })).id
}

/** The record that somebody linked, and what its reader knows afterwards. */
interface Road {
  made: string
  read: unknown
}

/** Every kind of link, from whoever makes it to whoever reads it: without both a new kind can't be added. */
const ROADS: Record<LinkKind, () => Promise<Road>> = {
  plan: () => document('plan', 'PLAN'),
  plan_draft: () => document('plan_draft', 'DRAFT'),
  discussion_note: () => document('discussion_note', 'DOCUMENT'),

  async measurement() {
    const period = { start: '2026-01-05T00:00:00Z', end: '2026-01-12T00:00:00Z', timezone: 'UTC' }
    const query = insightQuery.parse({ metricIds: ['m'], period })
    const result = { generatedAt: '2026-01-12', readings: [] }
    const taken = { definitions: [], source: { label: 'Books' }, query, result }
    const { store } = at.services
    const { id } = store.write(touch => saveSnapshot(store, touch, at.workspace.id, taken))
    const [shown] = await shownAs(await start({ measurementSnapshotId: id }), 'MEASUREMENT')
    return { made: id, read: await at.founder.getInsightSnapshot({ ...own, snapshotId: shown!.id }) }
  },

  async discussion_handoff() {
    const { sessionId: discussionId } = await at.founder.startWorkspaceDiscussion({
      ...own,
      title: 'Tea',
      openingMessage: 'Tea?',
      requestId: 'tea',
    })
    const [message] = (await at.founder.getMission({ sessionId: discussionId })).messages
    const { href } = await at.founder.promoteDiscussionIdea({
      ...own,
      discussionId,
      sourceMessageIds: [message!.id],
      title: 'Tea',
      description: 'Green.',
      capability: 'product',
      destination: 'initiative_brief',
      requestId: 'tea',
    })
    const handoffArtifactId = href.split('=')[1]!
    return { made: discussionId, read: await at.founder.getDiscussionHandoff({ ...own, handoffArtifactId }) }
  },

  async support_case() {
    const { store } = at.services
    const report = { title: 'Cold tea', customerRef: 'Ann', topic: 'Tea', messages: [] }
    const caseId = store.write(touch => receiveCase(store, touch, at.workspace.id, report))
    const made = await start({ caseId })
    expect(await told(made)).toContain(`Cold tea (${caseId})`)
    expect(await shownAs(made, 'CASE')).toMatchObject([{ id: caseId }])
    return { made, read: await at.founder.getCase({ caseId }) }
  },

  async sales_record() {
    const missionId = await start()
    const document = { ...emptySalesLead('2026-01-05T00:00:00Z'), title: 'Tea house', missionId }
    const { id } = await at.founder.saveSalesRecord({ ...own, document })
    expect(await told(missionId)).toContain(`Tea house (${id})`)
    return { made: id, read: await shownAs(missionId, 'SALES') }
  },

  async media() {
    const missionId = await start()
    const mediaId = await picture('Tea pot')
    await at.founder.linkCreativeAsset({ ...own, mediaId, missionId })
    expect(await told(missionId)).toContain(`Tea pot (${mediaId})`)
    return { made: mediaId, read: (await room(missionId)).assets }
  },

  async design_request() {
    const sessionId = await start()
    const { jobId } = await use<{ jobId: string }>(sessionId, 'request_design', { title: 'Tea', prompt: 'x' })
    return { made: jobId, read: (await room(sessionId)).designJobs }
  },

  async design() {
    const { missionId, startBuild } = await planned()
    const { artifactId } = await approvedDesign(at, missionId)
    const { design } = (await at.founder.getBuildSession({ sessionId: await startBuild() }))!
    return { made: artifactId, read: design }
  },

  async build() {
    const { missionId, startBuild } = await planned()
    const sessionId = await startBuild()
    const row = (await at.founder.listMissionBoard(own)).find(({ id }) => id === missionId)!
    return { made: sessionId, read: mapBoardMission(row).artifacts }
  },

  async automation() {
    const sessionId = await start()
    const weekly = { name: 'Tea letter', guidance: 'Write it.', schedule: '0 8 * * 1' }
    const { automationId } = await use<{ automationId: string }>(sessionId, 'plan_automation', weekly)
    // What it prepares better is no second one, nor what the founder has open.
    const opened = (await at.founder.listAutomations(own)).automations.find(({ id }) => id === automationId)!
    for (const guidance of ['Write it short.', 'Write it shorter.'])
      expect(await use(sessionId, 'plan_automation', { ...weekly, guidance })).toEqual({ automationId })
    const { config, revision: expectedRevision } = opened
    const stale = { ...own, id: automationId, expectedRevision, config, enabled: true }
    await expect(at.founder.saveAutomation(stale)).rejects.toThrow('changed since you opened it')
    const { setup } = await room(sessionId)
    expect(setup).toMatchObject([{ kind: 'automation', name: 'Tea letter', enabled: false }])
    const { changes } = at.services.store
    const before = changes.latest(at.workspace.id)
    await at.founder.setAutomationEnabled({ ...own, id: automationId, enabled: true })
    await expect(use(sessionId, 'plan_automation', weekly)).rejects.toThrow('changes it under Automations')
    // A room that is open elsewhere hears of it.
    expect(JSON.stringify(changes.after(at.workspace.id, before))).toContain(sessionId)
    return {
      made: automationId,
      read: (await room(sessionId)).setup.filter(one => 'enabled' in one && one.enabled),
    }
  },

  async workspace_setup_brief() {
    const { made, setup } = await brief()
    return { made, read: (await setup()).briefs }
  },

  async workspace_setup_build() {
    const { missionId, setup } = await brief()
    const [given] = (await setup()).briefs
    const { sessionId } = await at.founder.startWorkspaceSetupBuild({
      ...own,
      missionId,
      capability: 'sales',
      briefArtifactId: given!.artifactId,
      briefVersionId: given!.versionId,
      workingDirectory: '/code',
      engine: 'claude',
      model: 'claude-opus-5-5',
      requestId: 'tea',
    })
    return { made: sessionId, read: (await setup()).builds }
  },
}

/** An initiative whose one task may be built. */
async function planned() {
  const missionId = await start()
  const { taskId } = await use<{ taskId: string }>(missionId, 'save_task', { fields: { title: 'Tea' } })
  const plan = { title: 'Tea', content: 'Green.', target: 'Sold', closeCondition: 'By May' }
  await agreeOnPlan({ ...at, ...own }, missionId, plan)
  const startBuild = async () =>
    (await at.founder.startBuildSession({ ...own, objective: 'Tea', missionId, taskId })).sessionId
  return { missionId, startBuild }
}

async function brief() {
  const { sessionId: missionId } = await at.founder.startWorkspaceSetup(own)
  const written = { title: 'Read orders', capability: 'sales', brief: 'Offer them as a tool.' }
  const { artifactId } = await use<{ artifactId: string }>(missionId, 'save_setup_brief', written)
  const setup = async () => (await at.founder.getWorkspaceSetup({ ...own, conversationId: missionId }))!
  return { missionId, made: artifactId, setup }
}

it.each(Object.entries(ROADS))('a link of the kind %s reaches its reader', async (_, road) => {
  const { made, read } = await road()
  expect(JSON.stringify(read)).toContain(made)
})
