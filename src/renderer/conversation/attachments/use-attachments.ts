import { type ClipboardEvent, useCallback, useEffect, useEffectEvent, useMemo, useRef, useState } from 'react'
import { isImageFile } from './file-kinds.ts'
import { keepFiles, readKeptFiles } from './kept-files.ts'
import { type StagedAttachment, stageFiles } from './stage-files.ts'

export type { StagedAttachment }

/** What stands for the text of a message that is made of files alone. */
export const FILES_ALONE = '(files attached)'

const release = (shots: readonly StagedAttachment[]) => {
  for (const { url } of shots) URL.revokeObjectURL(url)
}

/**
 * The files of the next message. Without `allowDocuments` it takes images alone. With a `place`, the name of what is
 * written to, they outlive a reload; another place starts without files.
 */
export function useAttachments({
  allowDocuments = false,
  place = null,
}: {
  allowDocuments?: boolean
  place?: string | null
} = {}) {
  const [staged, setStaged] = useState<{ shots: StagedAttachment[]; errors: string[] }>({
    shots: [],
    errors: [],
  })
  // Files may arrive twice before React draws; the limits count what is here at that moment.
  const latest = useRef(staged.shots)

  const change = useCallback(
    (shots: StagedAttachment[], errors: string[] = []) => {
      latest.current = shots
      setStaged({ shots, errors })
      if (place)
        keepFiles(
          place,
          shots.map(({ file }) => file),
        )
    },
    [place],
  )

  const addShots = useCallback(
    (files: Iterable<File>) => {
      const { shots, errors } = stageFiles(latest.current, [...files], allowDocuments, URL.createObjectURL)
      change(shots, errors)
    },
    [allowDocuments, change],
  )

  const clearSubmitted = useCallback(
    (submitted: readonly StagedAttachment[]) => {
      const gone = new Set(submitted.map(({ url }) => url))
      release(latest.current.filter(({ url }) => gone.has(url)))
      change(latest.current.filter(({ url }) => !gone.has(url)))
    },
    [change],
  )

  const restore = useEffectEvent((files: File[]) => files.length > 0 && addShots(files))
  useEffect(() => {
    let left = false
    if (place) void readKeptFiles(place).then(files => !left && restore(files))
    return () => {
      left = true
      release(latest.current)
      latest.current = []
      setStaged({ shots: [], errors: [] })
      if (place) keepFiles(place, [])
    }
  }, [place])

  return useMemo(
    () => ({
      ...staged,
      files: staged.shots.map(({ file }) => file),
      addShots,
      removeShot: (url: string) => clearSubmitted(latest.current.filter(shot => shot.url === url)),
      clear: () => clearSubmitted(latest.current),
      clearSubmitted,
    }),
    [staged, addShots, clearSubmitted],
  )
}

/** Takes files out of a paste; text pastes as ever. */
export function pasteShots(
  event: ClipboardEvent,
  addShots: (files: Iterable<File>) => void,
  allowDocuments = false,
) {
  const files = [...event.clipboardData.files]
  if (!files.some(file => allowDocuments || isImageFile(file))) return
  event.preventDefault()
  addShots(files)
}
