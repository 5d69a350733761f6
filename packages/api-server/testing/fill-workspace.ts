import { randomUUID } from 'node:crypto'
import { emptySalesLead } from '@quorvane/operating-contracts'
import { accountFor } from '../auth/sessions.ts'
import { keepWorkingDiff } from '../builds/working-diff.ts'
import { receiveCase } from '../cases/receive-case.ts'
import type { Services } from '../context.ts'
import { appRouter } from '../router.ts'
import { calls, sampleAgent } from '../sample/sample-agent.ts'
import { createCaller } from '../trpc.ts'
import { completeIntake } from '../workspaces/intake.ts'
import { fillOperations } from './fill-operations.ts'
import { fillProduction } from './fill-production.ts'
import { fillPrograms } from './fill-programs.ts'
import { fillRest } from './fill-rest.ts'
import { fillSocial } from './fill-social.ts'
import { measureOf, observationOfMeasures } from './observation-config.ts'

const actAs = createCaller(appRouter)

/** Calls procedures without HTTP, as the account of an address or as nobody. */
export const caller = (services: Services, email: string | null, signal = new AbortController().signal) =>
  actAs(
    {
      ...services,
      account: email ? accountFor(services.store, email) : null,
      origin: '',
      client: { name: null, version: null },
    },
    { signal },
  )
export type Caller = ReturnType<typeof caller>

/** A workspace with a record of every kind, each holding the marker in its text. */
export async function fillWorkspace(services: Services, founder: Caller, marker: string) {
  const { store } = services
  const agent = sampleAgent(founder)
  const { slug: workspaceSlug, id: workspaceId } = await founder.createWorkspace({
    name: marker,
    timezone: 'UTC',
  })
  const { sessionId } = await founder.startMission({ workspaceSlug, objective: marker })
  const [document] = (await agent.reports(
    sessionId,
    calls('save_document', { title: marker, type: 'document', linkKind: 'plan', content: marker }),
    calls('save_task', { fields: { title: marker } }),
    { kind: 'message', id: randomUUID(), content: marker },
    { kind: 'prompt', id: randomUUID(), asks: 'question', toolName: marker, input: { marker } },
  )) as [{ artifactId: string }]
  await agent.reports(
    sessionId,
    calls('propose_plan', { target: marker, closeCondition: marker, plan: document.artifactId }),
  )
  const [design] = (await agent.reports(
    sessionId,
    calls('request_design', { title: marker, prompt: marker }),
  )) as [{ jobId: string }]
  await agent.designs(design.jobId, marker, marker)
  const observedAt = store.now().toISOString()
  const metric = {
    label: marker,
    description: '',
    goodDirection: 'up',
    aggregation: 'total',
    format: 'count',
  }
  const [{ metricId }] = (await agent.reports(
    sessionId,
    calls('record_reading', { metric, value: 1, observedAt, source: marker }),
  )) as [{ metricId: string }]
  const hour = 60 * 60_000
  const around = (ms: number) => new Date(Date.parse(observedAt) + ms).toISOString()
  const period = { start: around(-hour), end: around(hour), timezone: 'UTC' }
  await founder.refreshInsights({
    workspaceSlug,
    group: marker,
    query: { metricIds: [metricId], period },
  })
  await founder.steerMission({ sessionId, content: marker })
  const { id: observationId } = await founder.saveObservation({
    workspaceSlug,
    config: observationOfMeasures([measureOf({ label: marker })], { missionId: sessionId }),
  })
  await founder.checkObservation({ workspaceSlug, id: observationId })
  const { id: leadId } = await founder.saveSalesRecord({
    workspaceSlug,
    document: { ...emptySalesLead(store.now().toISOString()), title: marker },
  })
  await founder.sendSalesMessage({ workspaceSlug, recordId: leadId, message: marker })
  const receive = () =>
    store.write(touch =>
      receiveCase(store, touch, workspaceId, {
        title: marker,
        customerRef: marker,
        topic: marker,
        messages: [{ author: 'customer', content: marker, at: store.now().toISOString() }],
      }),
    )
  // One stays as it came in, so that its first revision is the current one.
  receive()
  const caseId = receive()
  await founder.updateCaseDraft({
    workspaceSlug,
    caseId,
    expectedWorkflowRevision: 1,
    draft: { kind: 'send_reply', content: marker },
  })
  const { sessionId: buildId } = await founder.startBuildSession({ workspaceSlug, objective: marker })
  await founder.startWorkspaceSetup({ workspaceSlug })
  const { automations } = await founder.listAutomations({ workspaceSlug })
  await founder.runAutomation({
    workspaceSlug,
    id: automations.find(({ config }) => config.name === 'Support')!.id,
    caseId,
  })
  store.write(() =>
    store.insert('briefs', {
      id: randomUUID(),
      workspace_id: workspaceId,
      cadence: 'daily',
      text: marker,
      created_at: store.now().toISOString(),
    }),
  )
  const key = randomUUID()
  const at = store.now().toISOString()
  const common = { workspace_id: workspaceId, created_at: at }
  const action = store.get<{ id: string }>('SELECT id FROM actions WHERE workspace_id = ?', workspaceId)!
  store.write(() => {
    store.insert('uploads', { ...common, key, mime_type: 'text/plain', bytes: 1 })
    store.insert('executions', {
      ...common,
      id: randomUUID(),
      action_id: action.id,
      state: 'unconfirmed',
      updated_at: at,
    })
    store.insert('ads', {
      ...common,
      id: randomUUID(),
      mission_id: sessionId,
      status: 'active',
      document: JSON.stringify({
        name: marker,
        platform: 'x',
        currency: 'EUR',
        dailyBudgetCents: 1,
        endsAt: null,
      }),
      updated_at: at,
    })
    fillOperations(services, workspaceId, marker)
    fillRest(store, workspaceId, sessionId, marker)
    keepWorkingDiff(store, buildId, marker)
    completeIntake(store, { id: sessionId, workspace_id: workspaceId })
  })
  store.write(touch => fillSocial(services, touch, workspaceId, marker))
  await founder.uploadMedia({ workspaceSlug, title: marker, storageKey: key, mimeType: 'text/plain' })
  await founder.createVideoProject({ workspaceSlug, title: marker, aspectRatio: '16:9' })
  await fillProduction(services, founder, agent, { workspaceSlug, workspaceId }, marker)
  await fillPrograms(services, founder, { workspaceSlug, workspaceId }, marker)
  return { workspaceSlug, workspaceId, missionId: sessionId }
}
export type Filled = Awaited<ReturnType<typeof fillWorkspace>>
