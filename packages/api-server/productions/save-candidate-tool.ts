import { randomUUID } from 'node:crypto'
import {
  LONGEST_PRODUCTION_SECONDS,
  MOST_PRODUCTION_SCENES,
  MOST_TAKES,
  newVideoDocument,
  newVideoScene,
} from '@quorvane/operating-contracts'
import { z } from 'zod'
import { agentTool } from '../host-tools/agent-tool.ts'
import { rememberLeft, requireKnown } from '../host-tools/known-version.ts'
import { storedFiles } from '../media/stored-files.ts'
import { notFound, Refusal } from '../refusal.ts'
import { idOf, madeId } from '../store/record-id.ts'
import { createProject, saveProject } from '../video/project.ts'
import { candidatesOf, versionOf } from './candidates.ts'
import { runById } from './run.ts'

const scene = z.object({
  id: madeId.optional().describe('Of a scene that is there; a new one gets an id.'),
  title: z.string().trim().min(1).max(200),
  prompt: z.string().max(10_000).describe('What is to be seen.'),
  caption: z.string().max(300).optional().describe('Words over the picture.'),
  durationSeconds: z
    .int()
    .min(4)
    .max(30)
    .describe('Of its take. In the film the scene lasts as long as that, or as its trims leave of it.'),
  mediaIds: z.array(idOf('media')).max(30).optional().describe('Its takes: films, no pictures.'),
  selectedMediaId: idOf('media').nullable().optional().describe('The take that is shown.'),
  trimStartSeconds: z.number().min(0).optional(),
  trimEndSeconds: z.number().min(0).nullable().optional(),
})

export const saveCandidateTool = agentTool({
  name: 'save_candidate',
  description:
    'Save a candidate video of this production: its script and all of its scenes in order. To change one that is there, name its projectId, and the versionId that you start from; scenes that you leave out are removed, fields that you leave out stay. Another take begins untrimmed.',
  input: z.object({
    projectId: idOf('video_projects').optional(),
    versionId: madeId.optional().describe('As the situation or your last save named it.'),
    title: z.string().trim().min(1).max(160),
    script: z.string().max(20_000).describe('What the viewer hears or reads, in order.'),
    soundtrackMediaId: idOf('media').nullable().optional().describe('Null for no music.'),
    scenes: z.array(scene).min(1).max(MOST_PRODUCTION_SCENES),
  }),
  run({ services: { store }, touch, conversation }, { projectId, versionId, scenes, ...fields }) {
    const run = runById(store, conversation.id)
    if (!run) throw notFound('creative run')
    const seconds = scenes.reduce((all, { durationSeconds }) => all + durationSeconds, 0)
    if (seconds > LONGEST_PRODUCTION_SECONDS)
      throw new Refusal('BAD_REQUEST', `Together the scenes last ${seconds} seconds; 60 are possible.`)
    const known = projectId && candidatesOf(store, run.id).find(({ id }) => id === projectId)
    if (projectId && !known) throw notFound('candidate')
    if (known)
      requireKnown(
        store,
        conversation,
        known,
        versionId,
        () =>
          `“${known.document.title}” was changed meanwhile. Bring your change into what it holds now, and save that with the versionId ${known.versionId}: ${JSON.stringify(known.document)}`,
      )
    const document = known ? known.document : newVideoDocument(fields.title, '9:16')
    const next = {
      ...document,
      ...fields,
      scenes: scenes.map((given, index) => {
        const earlier = document.scenes.find(({ id }) => id === given.id)
        // The trims of one take say nothing of another.
        const isOtherTake = given.selectedMediaId && given.selectedMediaId !== earlier?.selectedMediaId
        const scene = {
          ...(earlier ?? newVideoScene(randomUUID(), index + 1)),
          ...(isOtherTake && { trimStartSeconds: 0, trimEndSeconds: null }),
          ...given,
        }
        const takes = new Set([...scene.mediaIds, ...(scene.selectedMediaId ? [scene.selectedMediaId] : [])])
        return { ...scene, mediaIds: [...takes].slice(-MOST_TAKES) }
      }),
    }
    const id = known ? known.id : createProject(store, touch, run.workspace_id, next, run.id)
    const saved = known ? saveProject(store, touch, run.workspace_id, id, next) : next
    const shown = saved.scenes.flatMap(({ selectedMediaId }) => selectedMediaId ?? [])
    const picture = storedFiles(store, run.workspace_id, shown).find(
      ({ mimeType }) => !mimeType.startsWith('video/'),
    )
    // Else it comes out when the cut is rendered, with the other takes paid for.
    if (picture)
      throw new Refusal(
        'BAD_REQUEST',
        `“${picture.title}” is no film, so it can’t be the take of a scene. Have one made with it as a reference.`,
      )
    const savedVersion = versionOf(id, saved.revision)
    rememberLeft(store, conversation, { id, versionId: savedVersion })
    return {
      projectId: id,
      versionId: savedVersion,
      scenes: saved.scenes.map(scene => ({ id: scene.id, title: scene.title })),
    }
  },
})
