import { z } from 'zod'
import { onlyArtifact } from '../artifacts/artifact-in.ts'
import { addVersion, createArtifact } from '../artifacts/save-artifact.ts'
import type { ConversationRow } from '../conversations/conversation.ts'
import { Refusal } from '../refusal.ts'
import type { Store, Touch } from '../store/store.ts'
import { inWorkspace } from '../trpc.ts'
import { touchConversation } from '../turns/touch-conversation.ts'
import { completeIntake } from './intake.ts'
import { namedFolders, rememberWorkingDirectory } from './working-directories.ts'

/** Opens the whole workspace, and ends the intake that may still be open; the first completion counts. */
export function completeWorkspaceSetup(store: Store, touch: Touch, workspaceId: string) {
  const at = store.now().toISOString()
  store.run(
    'UPDATE workspaces SET setup_completed_at = ifnull(setup_completed_at, ?) WHERE id = ?',
    at,
    workspaceId,
  )
  const intakes = store.all<ConversationRow>(
    `SELECT * FROM conversations
     WHERE workspace_id = ? AND kind = 'setup' AND stage <> 'Abandoned'
       AND id NOT IN (SELECT id FROM completed_intakes)`,
    workspaceId,
  )
  for (const intake of intakes) {
    completeIntake(store, intake)
    touchConversation(store, touch, intake)
  }
  touch({ workspaceId, entity: 'workspace', id: workspaceId })
}

/**
 * Setup by hand: the founder says in their own words what every agent is told of the company, or is content with what
 * an agent wrote down.
 */
export const finishWorkspaceSetup = inWorkspace
  .input(z.object({ profile: z.string().trim().max(100_000).optional(), workingDirectories: namedFolders }))
  .mutation(({ ctx: { store, workspace }, input: { profile, workingDirectories } }): void =>
    store.write(touch => {
      const known = onlyArtifact(store, workspace.id, 'company_profile')
      if (!profile && !known) throw new Refusal('BAD_REQUEST', 'Say what the company does.')
      const text = profile && { content: profile, source: 'founder' as const }
      if (text && known) addVersion(store, touch, known, text)
      else if (text)
        createArtifact(store, touch, workspace.id, {
          title: `About ${workspace.name}`,
          type: 'company_profile',
          ...text,
        })
      for (const folder of workingDirectories) rememberWorkingDirectory(store, touch, workspace.id, folder)
      completeWorkspaceSetup(store, touch, workspace.id)
    }),
  )
