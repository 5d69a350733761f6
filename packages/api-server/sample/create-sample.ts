// A small invented company with records in every state that the screens tell apart. Everything is made by the
// procedures that founders and devices use, so the sample can hold nothing that a real workspace could not.
import { accountFor } from '../auth/sessions.ts'
import { type AutomationRow, IS_AUTOMATION } from '../automations/automation.ts'
import { setNextRun } from '../automations/schedule.ts'
import type { Services } from '../context.ts'
import { setNextCheck } from '../observations/next-check.ts'
import { appRouter } from '../router.ts'
import { createCaller } from '../trpc.ts'
import { findWorkspace } from '../workspaces/workspace.ts'
import { sampleAutomations } from './automations.ts'
import { sampleBuilds } from './builds.ts'
import { sampleGenerations } from './creative.ts'
import { sampleCustomers } from './customers.ts'
import { sampleDecisions } from './decisions.ts'
import { sampleInitiatives } from './initiatives.ts'
import { sampleMetrics } from './metrics.ts'
import { sampleObservations } from './observations.ts'
import { samplePosts } from './posts.ts'
import { sampleProductWork } from './product-work.ts'
import { putInOrder } from './put-in-order.ts'
import { connectSampleDevice, sampleAgent } from './sample-agent.ts'
import type { SampleClock } from './sample-clock.ts'
import { sampleVideo } from './video.ts'
import { sampleWorkspaces } from './workspaces.ts'

export const SAMPLE_FOUNDER = 'founder@quorvane.example'

const actAs = createCaller(appRouter)
export type Founder = ReturnType<typeof actAs>

export async function createSample(services: Services, clock: SampleClock) {
  const { store } = services
  const account = accountFor(store, SAMPLE_FOUNDER)
  const founder = actAs(
    { ...services, account, origin: '', client: { name: null, version: null } },
    { signal: new AbortController().signal },
  )
  if (!(await founder.listWorkspaces()).length)
    await store.writeTogether(async () => {
      store.write(() => store.run('UPDATE accounts SET name = ? WHERE id = ?', 'Maren Holt', account.id))
      await connectSampleDevice(founder, null)
      const scene = { services, accountId: account.id, founder, agent: sampleAgent(founder), clock }
      const workspaceSlug = await sampleWorkspaces(scene)
      await sampleInitiatives({ ...scene, workspaceSlug })
      await sampleBuilds({ ...scene, workspaceSlug })
      await sampleDecisions({ ...scene, workspaceSlug })
      await sampleObservations({ ...scene, workspaceSlug }, await sampleMetrics({ ...scene, workspaceSlug }))
      await sampleCustomers({ ...scene, workspaceSlug })
      await samplePosts({ ...scene, workspaceSlug })
      await sampleProductWork({ ...scene, workspaceSlug })
      await sampleVideo({ ...scene, workspaceSlug })
      await sampleGenerations({ ...scene, workspaceSlug })
      await sampleAutomations({ ...scene, workspaceSlug })
      putInOrder(store, account.id)
      const { id: workspaceId } = findWorkspace(store, account.id, workspaceSlug)
      const { items } = await founder.listNotifications({ workspaceId })
      for (const { id } of items.slice(8)) await founder.markNotificationRead({ id })
      const { observations } = await founder.listObservations({ workspaceSlug })
      clock.present()
      // They were set from the past in which the sample began.
      store.write(() => {
        for (const row of store.all<AutomationRow>(
          `SELECT a.* FROM automations a JOIN workspaces w ON w.id = a.workspace_id
           WHERE w.owner_id = ? AND ${IS_AUTOMATION}`,
          account.id,
        ))
          setNextRun(store, row)
        for (const { id } of observations) setNextCheck(store, id)
      })
    })
  const inHand = store.all<{ id: string }>(
    `SELECT id FROM runs WHERE finished_at IS NULL AND device_id = 'sample'
     UNION SELECT id FROM design_jobs WHERE status = 'running' AND device_id = 'sample'`,
  )
  await connectSampleDevice(
    founder,
    inHand.map(work => work.id),
  )
}
