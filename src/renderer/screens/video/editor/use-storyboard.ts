import type { VideoProject } from '@quorvane/api-server'
import { MOST_SCENES, type VideoDocument, type VideoScene } from '@quorvane/operating-contracts'
import { useEffect, useState } from 'react'
import { useSearchParams } from 'react-router'
import { failureMessage } from '../../../lib/errors.ts'
import { useSaveVideoProject } from '../video.data.ts'
import { added, changed, duplicated, moved, without, withTake } from './storyboard.ts'
import { readDraft, storeDraft } from './video-draft.ts'

export const messageOf = (cause: unknown) =>
  failureMessage(cause, 'The operation could not finish. Please retry.')

/** The same but for its revision: also what was saved while nobody waited for the answer. */
const isSame = (one: VideoDocument, other: VideoDocument) =>
  JSON.stringify({ ...one, revision: 0 }) === JSON.stringify({ ...other, revision: 0 })

/** One project, what the founder changed of it, and the scene that is open. */
export function useStoryboard(project: VideoProject, draftKey: string) {
  const { save: send, isPending: saving } = useSaveVideoProject(project.id)
  // The read that follows a save may take a moment.
  const [answered, setAnswered] = useState<VideoDocument | null>(null)
  const saved = answered && answered.revision > project.document.revision ? answered : project.document
  const [written, setDraft] = useState(() => readDraft(draftKey, saved))
  const draft = written && !isSame(written, saved) ? written : null
  // Kept on, it would seem an edit as soon as a newer version comes.
  if (written && !draft) setDraft(null)
  const [error, setError] = useState<string | null>(null)
  const [isKept, setIsKept] = useState(true)
  const [query, setQuery] = useSearchParams()

  const document = draft ?? saved
  const { scenes } = document
  const scene = scenes.find(({ id }) => id === query.get('scene')) ?? scenes[0] ?? null
  const choose = (id: string) => setQuery(id ? { scene: id } : {}, { replace: true })

  useEffect(() => setIsKept(storeDraft(draftKey, draft)), [draftKey, draft])

  function change(fields: Partial<VideoDocument>) {
    setDraft({ ...document, ...fields } as VideoDocument)
    setError(null)
  }
  const changeScene = (fields: Partial<VideoScene>) =>
    scene && change({ scenes: changed(scenes, scene.id, fields) })

  function open(next: VideoScene[], id: string) {
    if (next.length > MOST_SCENES) return setError('A project can contain up to 40 scenes.')
    change({ scenes: next })
    choose(id)
  }

  return {
    document,
    scene,
    isDirty: draft !== null,
    /** A newer version was saved elsewhere while there are edits here. */
    isStale: draft !== null && !saving && saved.revision > draft.revision,
    /** The draft outlives a reload of the window. */
    isKept,
    saving,
    error,
    setError,
    change,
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
    takeSavedVersion() {
      setDraft(null)
      setError(null)
    },
    async save() {
      if (!draft) return
      setError(null)
      try {
        setAnswered(await send(draft))
        setDraft(null)
      } catch (cause) {
        setError(messageOf(cause))
      }
    },
  }
}
export type Storyboard = ReturnType<typeof useStoryboard>
