import type { VideoProject } from '@quorvane/api-server'
import { MOST_SCENES, type VideoDocument, type VideoScene } from '@quorvane/operating-contracts'
import { useState } from 'react'
import { useSearchParams } from 'react-router'
import { joinLists } from '../../../data/drafts/join-lists.ts'
import { recordDrafts, useRecordEditor } from '../../../data/drafts/record-editor.ts'
import { failureMessage } from '../../../lib/errors.ts'
import { useSaveVideoProject } from '../video.data.ts'
import { added, changed, duplicated, moved, without, withTake } from './storyboard.ts'

export const messageOf = (cause: unknown) =>
  failureMessage(cause, 'The operation could not finish. Please retry.')

export const storyboardDrafts = recordDrafts<VideoDocument>('qv-video-draft', stored =>
  stored.version === 1 &&
  Number.isInteger(stored.revision) &&
  Array.isArray(stored.scenes) &&
  typeof stored.title === 'string'
    ? (stored as unknown as VideoDocument)
    : null,
)

/** Takes that were made meanwhile belong to their scene, whoever else worked on it. */
const bothScenes = (mine: VideoScene, newer: VideoScene): VideoScene => ({
  ...mine,
  mediaIds: [...new Set([...mine.mediaIds, ...newer.mediaIds])],
})

/** One project, what the founder changed of it, and the scene that is open. */
export function useStoryboard(project: VideoProject) {
  const save = useSaveVideoProject(project.id)
  const editor = useRecordEditor({
    drafts: storyboardDrafts,
    draftId: project.id,
    record: project,
    start: project.document,
    fallback: 'The operation could not finish. Please retry.',
    carry: (edits, from, newer) =>
      edits.scenes
        ? { ...edits, scenes: joinLists(edits.scenes, from.scenes, newer.scenes, bothScenes) }
        : edits,
    save: async (document): Promise<VideoProject> => ({ ...project, document: await save(document) }),
  })
  const { document, change, setError } = editor
  const [query, setQuery] = useSearchParams()

  const { scenes } = document
  // The address follows a moment later, and says where to begin the next time.
  const [chosen, setChosen] = useState(() => query.get('scene'))
  const scene = scenes.find(({ id }) => id === chosen) ?? scenes[0] ?? null
  function choose(id: string) {
    setChosen(id)
    setQuery(id ? { scene: id } : {}, { replace: true })
  }

  const changeScene = (fields: Partial<VideoScene>) =>
    scene && change({ scenes: changed(scenes, scene.id, fields) })

  function open(next: VideoScene[], id: string) {
    if (next.length > MOST_SCENES) return setError('A project can contain up to 40 scenes.')
    change({ scenes: next })
    choose(id)
  }

  return {
    ...editor,
    scene,
    changeScene,
    choose,
    add() {
      const id = crypto.randomUUID()
      open(added(scenes, id), id)
    },
    duplicate() {
      const id = crypto.randomUUID()
      if (scene) open(duplicated(scenes, scene, id), id)
    },
    remove() {
      if (!scene) return
      const rest = without(scenes, scene.id)
      open(rest, rest[0]?.id ?? '')
    },
    move: (by: -1 | 1) => scene && change({ scenes: moved(scenes, scene.id, by) }),
    chooseTake(mediaId: string) {
      const fields = scene && withTake(scene, mediaId)
      if (fields) changeScene(fields)
      else if (scene) setError('A scene can hold up to 30 selected or imported takes.')
    },
  }
}
export type Storyboard = ReturnType<typeof useStoryboard>
