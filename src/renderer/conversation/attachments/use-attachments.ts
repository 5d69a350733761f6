import { type ClipboardEvent, useCallback, useEffect, useMemo, useState } from 'react'
import { isImageFile, pastedFiles } from './file-kinds.ts'
import { type StagedAttachment, stageFiles } from './stage-files.ts'
import { useStagedFiles } from './staged-files.ts'

export type { StagedAttachment }

/** What stands for the text of a message that is made of files alone. */
export const FILES_ALONE = '(files attached)'

/**
 * The files of the next message. Without `allowDocuments` it takes images alone. With a `place`, the name of what is
 * written to, they wait there until they are sent or removed, over a reload too.
 */
export function useAttachments({
  allowDocuments = false,
  place = null,
}: {
  allowDocuments?: boolean
  place?: string | null
} = {}) {
  const { files, shots } = useStagedFiles(place)
  const [refused, setRefused] = useState<{ key: string; errors: string[] } | null>(null)

  const addShots = useCallback(
    (added: Iterable<File>) => {
      // Files may arrive twice before React draws; the limits count what is here at that moment.
      const staged = stageFiles(files.current(), [...added], allowDocuments, URL.createObjectURL)
      files.change(staged.shots)
      setRefused({ key: files.key, errors: staged.errors })
    },
    [allowDocuments, files],
  )

  const clearSubmitted = useCallback(
    (submitted: readonly StagedAttachment[]) => {
      const gone = new Set(submitted.map(({ url }) => url))
      files.change(files.current().filter(({ url }) => !gone.has(url)))
      setRefused(null)
    },
    [files],
  )

  useEffect(() => {
    if (place) void files.kept().then(kept => kept.length > 0 && addShots(kept))
  }, [place, files, addShots])
  useEffect(() => (place ? undefined : () => files.change([])), [place, files])

  return useMemo(
    () => ({
      shots,
      errors: refused?.key === files.key ? refused.errors : [],
      files: shots.map(({ file }) => file),
      addShots,
      removeShot: (url: string) => clearSubmitted(files.current().filter(shot => shot.url === url)),
      clear: () => clearSubmitted(files.current()),
      clearSubmitted,
    }),
    [shots, refused, files, addShots, clearSubmitted],
  )
}

/** Takes files out of a paste; text pastes as ever. */
export function pasteShots(event: ClipboardEvent, addShots: (files: File[]) => void, allowDocuments = false) {
  const files = pastedFiles(event.clipboardData)
  if (!files.some(file => allowDocuments || isImageFile(file))) return
  event.preventDefault()
  addShots(files)
}
