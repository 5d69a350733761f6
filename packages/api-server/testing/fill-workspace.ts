import { randomUUID } from 'node:crypto'
import { accountFor } from '../auth/sessions.ts'
import type { Services } from '../context.ts'
import { appRouter } from '../router.ts'
import { calls, sampleAgent } from '../sample/sample-agent.ts'
import { createCaller } from '../trpc.ts'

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
  const [document, task] = (await agent.reports(
    sessionId,
    calls('save_document', { title: marker, type: 'document', linkKind: 'plan', content: marker }),
    calls('save_task', { fields: { title: marker } }),
    { kind: 'message', id: randomUUID(), content: marker },
    { kind: 'prompt', id: randomUUID(), asks: 'question', toolName: marker, input: { marker } },
  )) as [{ artifactId: string; versionId: string; contentHash: string }, { taskId: string }]
  await agent.reports(
    sessionId,
    calls('propose_plan', { target: marker, closeCondition: marker, plan: document.artifactId }),
  )
  const [design] = (await agent.reports(
    sessionId,
    calls('request_design', { title: marker, prompt: marker }),
  )) as [{ jobId: string }]
  await agent.designs(design.jobId, marker, marker)
  await founder.steerMission({ sessionId, content: marker })
  const build = await founder.startBuildSession({ workspaceSlug, objective: marker })
  const setup = await founder.startWorkspaceSetup({ workspaceSlug })
  const key = randomUUID()
  store.write(() =>
    store.insert('uploads', {
      key,
      workspace_id: workspaceId,
      mime_type: 'text/plain',
      bytes: 1,
      created_at: store.now().toISOString(),
    }),
  )
  const media = await founder.uploadMedia({
    workspaceSlug,
    title: marker,
    storageKey: key,
    mimeType: 'text/plain',
  })
  const [mission, queue, news] = await Promise.all([
    founder.getMission({ sessionId }),
    founder.listDecisionQueue({ workspaceSlug }),
    founder.listNotifications({ workspaceId }),
  ])
  const review = queue.find(row => row.kind === 'design')!
  const action = queue.find(row => row.kind === 'action')!
  return {
    workspaceSlug,
    workspaceId,
    missionId: sessionId,
    buildId: build.sessionId,
    intakeId: setup.sessionId,
    taskId: task.taskId,
    artifactId: document.artifactId,
    design: review.kind === 'design' ? review : null!,
    action: action.kind === 'action' ? action : null!,
    runId: mission.run!.id,
    promptId: mission.pendingPrompts[0]!.id,
    queuedId: mission.queued[0]!.id,
    notificationId: news.items[0]!.id,
    mediaId: media.id,
    storageKey: key,
  }
}
export type Filled = Awaited<ReturnType<typeof fillWorkspace>>
