// A small invented company with records in every state that the screens tell apart. Everything is made by the
// procedures that founders and devices use, so the sample can hold nothing that a real workspace could not.
import { accountFor } from '../auth/sessions.ts'
import { type AutomationRow, IS_AUTOMATION } from '../automations/automation.ts'
import { setNextRun } from '../automations/schedule.ts'
import type { Services } from '../context.ts'
import { setNextCheck } from '../observations/next-check.ts'
import { findWorkspace } from '../workspaces/workspace.ts'
import { attendSample } from './attend-sample.ts'
import { sampleAutomations } from './automations.ts'
import { sampleBuilds } from './builds.ts'
import { sampleGenerations } from './creative.ts'
import { sampleCustomers } from './customers.ts'
import { sampleDecisions } from './decisions.ts'
import { sampleFromComplaint } from './from-complaint.ts'
import { sampleInbox } from './inbox.ts'
import { sampleInitiatives } from './initiatives.ts'
import { sampleMetrics } from './metrics.ts'
import { sampleObservations } from './observations.ts'
import { samplePosts } from './posts.ts'
import { sampleProductWork } from './product-work.ts'
import { sampleProductions } from './productions.ts'
import { samplePrograms } from './programs.ts'
import { putInOrder } from './put-in-order.ts'
import { connectSampleDevice, sampleAgent } from './sample-agent.ts'
import type { SampleClock } from './sample-clock.ts'
import { founderOf, SAMPLE_FOUNDER } from './sample-founder.ts'
import { sampleVideo } from './video.ts'
import { sampleWorkspaces } from './workspaces.ts'

/**
 * Fills an account that has no workspace yet, then attends the sample. On a later start the
 * workspaces exist, so only the attending happens and nothing is made twice. Inside, the parts are
 * played in the past one after another, and at the end the clock returns to the present and what
 * depends on it is set again.
 */
export async function createSample(services: Services, clock: SampleClock) {
  const { store } = services
  const account = accountFor(store, SAMPLE_FOUNDER)
  const founder = founderOf(services, account)
  if (!(await founder.listWorkspaces()).length)
    await store.writeTogether(async () => {
      store.write(() => store.run('UPDATE accounts SET name = ? WHERE id = ?', 'Maren Holt', account.id))
      await connectSampleDevice(founder, null)
      // Has no workspaceSlug yet: sampleWorkspaces returns it, and the parts after it get it
      // added.
      const scene = { services, accountId: account.id, founder, agent: sampleAgent(founder), clock }
      const workspaceSlug = await sampleWorkspaces(scene)
      await sampleInitiatives({ ...scene, workspaceSlug })
      await sampleBuilds({ ...scene, workspaceSlug })
      await sampleDecisions({ ...scene, workspaceSlug })
      // The metrics are made first, since an argument is awaited before the call that takes it.
      await sampleObservations({ ...scene, workspaceSlug }, await sampleMetrics({ ...scene, workspaceSlug }))
      await sampleCustomers({ ...scene, workspaceSlug })
      await sampleFromComplaint({ ...scene, workspaceSlug })
      await samplePosts({ ...scene, workspaceSlug })
      await sampleInbox({ ...scene, workspaceSlug })
      await sampleProductWork({ ...scene, workspaceSlug })
      await sampleVideo({ ...scene, workspaceSlug })
      await samplePrograms({ ...scene, workspaceSlug })
      await sampleGenerations({ ...scene, workspaceSlug })
      await sampleProductions({ ...scene, workspaceSlug })
      // Its briefs look up initiatives by title, among them one that sampleBuilds makes, so it has
      // to come after that.
      await sampleAutomations({ ...scene, workspaceSlug })
      putInOrder(store, account.id)
      const { id: workspaceId } = findWorkspace(store, account.id, workspaceSlug)
      const { items } = await founder.listNotifications({ workspaceId })
      // Leaves the first eight as they are. With eleven in the list three are marked as read, with
      // eight or fewer none.
      for (const { id } of items.slice(8)) await founder.markNotificationRead({ id })
      // Read before the write below, whose callback is synchronous and cannot await.
      const { observations } = await founder.listObservations({ workspaceSlug })
      // Has to precede the write, in which store.now() is to give the present.
      clock.present()
      // They were set from the past in which the sample began.
      store.write(() => {
        // Covers all workspaces of the account, not just the one with the slug.
        for (const row of store.all<AutomationRow>(
          `SELECT a.* FROM automations a JOIN workspaces w ON w.id = a.workspace_id
           WHERE w.owner_id = ? AND ${IS_AUTOMATION}`,
          account.id,
        ))
          setNextRun(store, row)
        // Programs with no start of counting keep their null.
        store.run(
          'UPDATE content_programs SET counts_from = ? WHERE counts_from IS NOT NULL',
          store.now().toISOString(),
        )
        for (const { id } of observations) setNextCheck(store, id)
      })
    })
  // Outside the condition and after the shared write, so that its queries see the finished sample.
  await attendSample(services)
}
