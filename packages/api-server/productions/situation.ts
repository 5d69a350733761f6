import { generationsOf, isUnderWay } from '../creative/generation.ts'
import { MODELS } from '../creative/models.ts'
import { policyOf } from '../creative/spending.ts'
import { mediaOfKinds } from '../media/media-of-kinds.ts'
import { postsOfFilm } from '../social/film-posts.ts'
import type { Store } from '../store/store.ts'
import type { GivenSource } from '../turns/given/given-source.ts'
import { usedOf } from './costs.ts'
import { type CreativeRunRow, runById } from './run.ts'
import { runRecord } from './run-record.ts'

const LISTED = 60

/** Where the production stands: everything that its agent decides from. */
export const productionSituation: GivenSource = (store, { id }) => {
  const row = runById(store, id)
  if (!row) return null
  const run = runRecord(store, row)
  const { mode, paused } = policyOf(store, row.workspace_id)
  const library = mediaOfKinds(store, row.workspace_id, ['image', 'video', 'audio'])
  const told = {
    brief: run.brief,
    candidates: run.candidates.map(({ id: projectId, versionId, document }) => ({
      projectId,
      versionId,
      document,
    })),
    reviews: run.findings,
    cuts: run.renders,
    chosenCut: run.selectedRenderId,
    posts: postsOfFilm(store, row.workspace_id, run.renders.find(({ mediaId }) => mediaId)?.mediaId).map(
      ({ id: postId, intent: { text, media }, destinations }) => ({ postId, text, media, destinations }),
    ),
    takesAskedFor: openTakes(store, row),
    costs: run.costs,
    // Costs are those of the whole production: what the allowance has left can't be told from them.
    allowance: run.authorizationActionId
      ? { ...run.authorization?.allowance, used: usedOf(store, id, run.authorizationActionId) }
      : null,
    approval: paused ? 'New spending is paused.' : mode,
    models: MODELS,
    library: library
      .slice(0, LISTED)
      .map(({ id: mediaId, title, mimeType }) => ({ mediaId, title, mimeType })),
    // Taken for the whole, it would have what the founder filmed first bought again.
    ...(library.length > LISTED && {
      libraryIs: `The newest ${LISTED} of ${library.length}: search the others with read_assets before you ask for a paid take.`,
    }),
  }
  return {
    text: `# The production “${run.brief.title}”\n${JSON.stringify(told)}`,
    sources: [
      {
        kind: 'creative_run',
        ref: `run:${id}@${run.briefVersionId.slice(0, 12)}`,
        includedWhy: run.brief.title,
        state: 'current',
      },
    ],
  }
}

/** Those of which more is to be heard: asked for again, they would be paid twice. */
const openTakes = (store: Store, { id, workspace_id }: CreativeRunRow) =>
  generationsOf(store, workspace_id, { runId: id }).flatMap(take => {
    const stands =
      take.state === 'Pending'
        ? 'waits for the founder’s yes'
        : take.state === 'uncertain'
          ? 'nobody knows whether it was made; the founder is asked'
          : isUnderWay(take) && 'is being made'
    const { title, studioProjectId: projectId, studioSceneId: sceneId } = take.request
    return stands ? [{ proposalId: take.id, title, projectId, sceneId, state: stands }] : []
  })
