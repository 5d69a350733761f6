import { z } from 'zod'
import { type ConversationRow, findConversationIn, isClosed } from '../conversations/conversation.ts'
import { openConversation } from '../conversations/open-conversation.ts'
import { happened } from '../happenings/happening.ts'
import { Refusal } from '../refusal.ts'
import { setupEngine } from '../runner/native-runtimes.ts'
import { once, requestId } from '../store/once.ts'
import { idOf } from '../store/record-id.ts'
import type { Store, Touch } from '../store/store.ts'
import { inWorkspace } from '../trpc.ts'
import { touchConversation } from '../turns/touch-conversation.ts'
import { intakeCompletedAt } from './intake.ts'
import type { WorkspaceSetup } from './records.ts'
import { setupBriefs, setupBuilds } from './setup-briefs.ts'
import { namedFolders, rememberWorkingDirectory, workingDirectoriesOf } from './working-directories.ts'
import type { WorkspaceRow } from './workspace.ts'

const OPENING =
  'Get to know the company: what it does, for whom, what exists already and what matters next. Ask me one thing at a time, and write down what you learn as the company profile.'

const intakes = (store: Store, workspaceId: string) =>
  store.all<ConversationRow>(
    `SELECT * FROM conversations WHERE workspace_id = ? AND kind = 'setup' AND stage <> 'Abandoned'
     ORDER BY rowid DESC`,
    workspaceId,
  )

const openIntakeOf = (store: Store, workspaceId: string) =>
  intakes(store, workspaceId).find(intake => !intakeCompletedAt(store, intake.id) && !isClosed(intake))

export const getWorkspaceSetup = inWorkspace
  .input(z.object({ conversationId: idOf('conversations').optional(), withSetup: z.boolean().optional() }))
  .query(({ ctx: { store, workspace }, input }): WorkspaceSetup | null => {
    // None where the founder set the company up by hand; a discussion may bring briefs all the same.
    const [intake] = intakes(store, workspace.id)
    const asked = input.conversationId ? findConversationIn(store, workspace, input.conversationId) : intake
    if (!asked) return null
    return {
      conversationId: asked.id,
      intakeId: intake?.id ?? null,
      completedAt: workspace.setup_completed_at,
      briefs: setupBriefs(store, asked.id),
      builds: setupBuilds(store, asked.id, workspace.setup_completed_at !== null),
    }
  })

/** What the founder lets the agent read before it asks. */
const connected = z.object({
  website: z.string().trim().max(500).optional(),
  workingDirectories: namedFolders,
})

/** Goes on with the intake that is open already, so a second press starts no second one. */
export const startWorkspaceSetup = inWorkspace
  .input(connected)
  .mutation(({ ctx, input: { website, workingDirectories } }): { sessionId: string } => {
    const { store, workspace } = ctx
    return store.write(touch => {
      for (const folder of workingDirectories) rememberWorkingDirectory(store, touch, workspace.id, folder)
      if (website) store.run('UPDATE workspaces SET website = ? WHERE id = ?', website, workspace.id)
      const open = openIntakeOf(store, workspace.id)
      if (open) return { sessionId: open.id }
      const objective = [
        OPENING,
        ...(website ? [`Our website: ${website}`] : []),
        ...(workingDirectories.length > 0 ? [`Our folders: ${workingDirectories.join(', ')}`] : []),
      ].join('\n\n')
      return { sessionId: openIntake(store, touch, workspace, objective, setupEngine(ctx, ctx.account.id)) }
    })
  })

/** Drops what the old intake learned and begins anew; its conversation stays readable. */
export const restartWorkspaceSetup = inWorkspace
  .input(z.object({ sessionId: idOf('conversations'), requestId }))
  .mutation(({ ctx, input }): { sessionId: string } => {
    const { store, account, workspace } = ctx
    const intake = findConversationIn(store, workspace, input.sessionId)
    if (intake.kind !== 'setup')
      throw new Refusal('BAD_REQUEST', 'Only the setup conversation can be restarted.')
    // Its document is what every agent works by now; another window may still offer this.
    if (intakeCompletedAt(store, intake.id))
      throw new Refusal(
        'CONFLICT',
        'This setup is finished. What is known of the company is changed in the Library.',
      )
    return store.write(touch =>
      once(store, workspace.id, 'restartWorkspaceSetup', input, () => {
        // Another window may still show one that was restarted since: what the next one learned stays.
        const open = openIntakeOf(store, workspace.id)
        if (open && open.id !== intake.id) return { sessionId: open.id }
        store.run(`UPDATE conversations SET stage = 'Abandoned' WHERE id = ?`, intake.id)
        happened(store, touch, 'discussion', 'closed', intake)
        touchConversation(store, touch, intake)
        // After the setup agents work by it, whoever wrote it.
        if (!workspace.setup_completed_at) forgetCompany(store, touch, workspace.id)
        return {
          sessionId: openIntake(store, touch, workspace, intake.objective, setupEngine(ctx, account.id)),
        }
      }),
    )
  })

function forgetCompany(store: Store, touch: Touch, workspaceId: string) {
  const profiles = `workspace_id = ? AND type = 'company_profile'`
  store.run(`DELETE FROM links WHERE ref IN (SELECT id FROM artifacts WHERE ${profiles})`, workspaceId)
  store.run(`DELETE FROM artifacts WHERE ${profiles}`, workspaceId)
  touch({ workspaceId, entity: 'artifact' })
}

const openIntake = (
  store: Store,
  touch: Touch,
  workspace: WorkspaceRow,
  objective: string,
  chosen: ReturnType<typeof setupEngine>,
) =>
  openConversation(store, touch, {
    workspaceId: workspace.id,
    userId: null,
    title: `Set up ${workspace.name}`,
    objective,
    kind: 'setup',
    workingDirectory: workingDirectoriesOf(store, workspace.id)[0],
    ...chosen,
  })
