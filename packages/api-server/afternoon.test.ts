// One afternoon of a founder, from a customer's complaint to a post: each room is given only what the one before made.
import { afterAll, beforeAll, expect, it } from 'vitest'
import { agreeOnPlan } from './sample/agree-on-plan.ts'
import { approvedDesign } from './sample/approved-design.ts'
import { keepSampleFile } from './sample/keep-media.ts'
import { calls } from './sample/sample-agent.ts'
import { type FounderAtWork, founderAtWork } from './testing/founder-at-work.ts'
import { greyPicture } from './testing/grey-picture.ts'
import { type SupportDesk, startSupportDesk } from './testing/support-tool-server.ts'
import { until } from './testing/test-server.ts'
import { startZernio, type ZernioStandIn } from './testing/zernio/stand-in.ts'

let at: FounderAtWork
let own: { workspaceSlug: string }
let desk: SupportDesk
let networks: ZernioStandIn
beforeAll(async () => {
  ;[desk, networks] = await Promise.all([startSupportDesk(), startZernio()])
  at = await founderAtWork({ zernioAddress: networks.address })
  own = { workspaceSlug: at.workspaceSlug }
})
afterAll(() => Promise.all([at.close(), desk.close(), networks.close()]))

const use = async <Answer>(sessionId: string, name: string, input: Record<string, unknown>) =>
  (await at.agent.reports(sessionId, calls(name, input)))[0] as Answer

/** What the agent of a conversation is told with its open turn. */
async function told(sessionId: string) {
  const { run } = await at.founder.getMission({ sessionId })
  return (await at.founder.claimRunnerWork({ executionId: run!.id, deviceId: 'sample' })).turn!.situation
}

async function approve(type: string) {
  const queue = await at.founder.listDecisionQueue(own)
  const waiting = queue.find(row => row.kind === 'action' && row.type === type)
  if (waiting?.kind !== 'action') throw new Error(`No ${type} waits.`)
  const { id: actionId, actionHash: expectedActionHash } = waiting
  await at.founder.decideAction({ actionId, decision: 'approve', expectedActionHash })
}

it('leads from a complaint to a design, a Build, what goes on by itself, and a post', async () => {
  const { founder } = at
  const place = { workspaceId: at.workspace.id }

  // A customer complains, and the complaint becomes an initiative.
  const { url, token } = desk
  const { id: connectionId } = await founder.saveCompanyMcpConnection({ ...place, url, token })
  desk.writes('c1', 'I can’t find my berth on the map')
  await founder.syncCxConnection({ ...own, connectionId })
  const [complaint] = (await founder.listCases({ ...own, filter: 'open' })).items
  const { sessionId: missionId } = await founder.startMission({
    ...own,
    objective: 'A map that everybody can read',
    caseId: complaint!.id,
  })
  expect(await told(missionId)).toContain(complaint!.id)

  // Its agent plans, and has a screen designed.
  const task = { title: 'New map', acceptanceCriteria: 'Berths have numbers.' }
  const { taskId } = await use<{ taskId: string }>(missionId, 'save_task', { fields: task })
  const plan = { title: 'Map', content: 'Numbers.', target: 'Nobody asks', closeCondition: 'In May' }
  await agreeOnPlan({ ...at, ...own }, missionId, plan)
  const { jobId } = await approvedDesign(at, missionId, 'Map')

  // A Build builds that design.
  await use(missionId, 'propose_build', { taskId })
  await approve('start_build')
  const builds = async () => (await founder.getMission({ sessionId: missionId })).builds
  const [build] = await builds()
  expect(await told(build!.id)).toContain(jobId)
  expect(await use(build!.id, 'read_design', { designId: jobId })).toMatchObject({ title: 'Map' })
  await at.agent.ends(build!.id)
  expect((await founder.getMission({ sessionId: missionId })).events.at(-1)!.title).toMatch(/^Build finished/)

  // What the initiative leaves behind is turned on.
  await use(missionId, 'plan_observation', {
    name: 'Questions',
    question: 'Do fewer people ask?',
    measures: [{ label: 'Questions', role: 'outcome' }],
  })
  await use(missionId, 'plan_automation', { name: 'Map check', guidance: 'Look.', schedule: '0 8 * * 1' })
  const { setup } = await founder.getMission({ sessionId: missionId })
  expect(setup.map(({ kind }) => kind)).toEqual(['automation', 'observation'])
  const { id } = setup[0]!
  expect(await founder.setAutomationEnabled({ ...own, id, enabled: true })).toMatchObject({
    nextRunAt: expect.any(String),
  })

  // A picture of the library goes out.
  await founder.saveZernioConnection({ ...place, key: networks.key })
  const file = await keepSampleFile(at.services.store, place.workspaceId, await greyPicture())
  await founder.uploadMedia({ ...own, title: 'The map', storageKey: file.key, mimeType: file.mimeType })
  const { assets } = await use<{ assets: { mediaId: string }[] }>(missionId, 'read_assets', { search: 'map' })
  await use(missionId, 'propose_social_post', {
    text: 'Find your berth.',
    accounts: [{ accountId: 'ig' }],
    mediaIds: [assets[0]!.mediaId],
    reason: 'It helps.',
  })
  await approve('publish_social_post')
  await until(() => networks.posts.posts.length)
  expect(networks.posts.posts).toMatchObject([
    { content: 'Find your berth.', mediaItems: [expect.anything()] },
  ])
})
