/*
 * Ties up to three library assets to the growth initiative, then proposes one video request twice
 * through the founder's calls. The clock is set back before each proposal: the one from a day ago
 * is rejected at once, while the one from two hours ago is left undecided. A mission on the growth
 * surface must already be on the board, since without it the lookup throws.
 */
import type { MediaGenerationRequest } from '@quorvane/operating-contracts'
import { DAY, HOUR, type WorkspaceScene } from './scene.ts'

/** Pictures and films for an initiative, and two paid videos: one was turned down as too dear, one waits for its yes. */
export async function sampleGenerations({ founder, clock, workspaceSlug }: WorkspaceScene) {
  const { assets } = await founder.listCreativeLibrary({ workspaceSlug })
  const board = await founder.listMissionBoard({ workspaceSlug })
  const { id: missionId } = board.find(({ surface }) => surface === 'growth')!
  for (const { id: mediaId } of assets.slice(0, 3))
    await founder.linkCreativeAsset({ workspaceSlug, mediaId, missionId })
  const still = assets.find(({ mimeType }) => mimeType.startsWith('image/'))
  const request: MediaGenerationRequest = {
    title: 'Dawn over the guest pier',
    prompt:
      'A small wooden sailing boat leaves an empty guest pier at dawn. Low sun, long shadows, no wind; the camera stands still at eye height. Gulls far away, water against wood.',
    model: 'seedance-2.5',
    mode: 'text-to-video',
    durationSeconds: 15,
    resolution: '720p',
    aspectRatio: '16:9',
    generateAudio: true,
    referenceMediaIds: [],
    campaignLabel: 'Season opening',
  }
  clock.minutesAgo(DAY)
  const dear = await founder.proposeMediaGeneration({ workspaceSlug, request })
  await founder.decideAction({ actionId: dear.id, decision: 'reject' })
  clock.minutesAgo(2 * HOUR)
  // The second request reuses the first with a shorter length. Spreading an undefined `still` adds
  // nothing, so a library without an image leaves it text-to-video with no references.
  await founder.proposeMediaGeneration({
    workspaceSlug,
    request: {
      ...request,
      model: 'seedance-2.0-fast',
      durationSeconds: 8,
      ...(still && { mode: 'image-to-video', referenceMediaIds: [still.id] }),
    },
  })
}
