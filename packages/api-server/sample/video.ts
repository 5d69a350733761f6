import { randomUUID } from 'node:crypto'
import { newVideoScene, type VideoScene } from '@quorvane/operating-contracts'
import { harbourMedia } from './harbour-clips.ts'
import { keepMedia } from './keep-media.ts'
import { DAY, type WorkspaceScene } from './scene.ts'

/** A short film for the start of the season, ready to be exported. */
export async function sampleVideo(stage: WorkspaceScene) {
  const { founder, clock, workspaceSlug } = stage
  clock.minutesAgo(2 * DAY)
  const ids: string[] = []
  for (const file of await harbourMedia()) ids.push(await keepMedia(stage, file))
  const [dawn, berths, lights, chord] = ids as [string, string, string, string]

  const scene = (
    position: number,
    title: string,
    takes: string[],
    fields: Partial<VideoScene>,
  ): VideoScene => ({
    ...newVideoScene(randomUUID(), position),
    title,
    mediaIds: takes,
    selectedMediaId: takes[0] ?? null,
    ...fields,
  })
  const { id: projectId } = await founder.createVideoProject({
    workspaceSlug,
    title: 'The season opens',
    aspectRatio: '16:9',
  })
  const { document } = await founder.getVideoProject({ workspaceSlug, projectId })
  await founder.saveVideoProject({
    workspaceSlug,
    projectId,
    expectedRevision: document.revision,
    document: {
      ...document,
      brief: 'For harbour masters who still keep their berths in a book. Calm, warm, no talking heads.',
      script:
        'The first boats are back.\nYour berths fill themselves.\nAnd you are home before the lights are on.',
      soundtrackMediaId: chord,
      soundtrackVolume: 0.6,
      scenes: [
        scene(1, 'First sail', [dawn], {
          prompt: 'A single boat comes in at dawn. Low sun, long shadows, no wind.',
          caption: 'The first boats are back.',
        }),
        scene(2, 'Berths fill up', [berths, dawn], {
          prompt: 'The pier from the side; one berth after the other is taken.',
          caption: 'Your berths fill themselves.',
          trimStartSeconds: 0.5,
        }),
        scene(3, 'Evening', [lights], {
          prompt: 'Lamps go on along the pier, one by one.',
          caption: 'Home before the lights are on.',
          trimEndSeconds: 3.5,
        }),
      ],
    },
  })
}
