import { type ClipboardEvent, useCallback, useEffect, useMemo, useRef, useState } from 'react'
import { isImageFile } from './file-kinds.ts'
import { type StagedAttachment, stageFiles } from './stage-files.ts'

export type { StagedAttachment }

/** What stands for the text of a message that is made of files alone. */
export const FILES_ALONE = '(files attached)'

const release = (shots: readonly StagedAttachment[]) => {
  for (const { url } of shots) URL.revokeObjectURL(url)
}

/** The files of the next message. Without `allowDocuments` it takes images alone. */
export function useAttachments({ allowDocuments = false }: { allowDocuments?: boolean } = {}) {
  const [staged, setStaged] = useState<{ shots: StagedAttachment[]; errors: string[] }>({
    shots: [],
    errors: [],
  })
  // Files may arrive twice before React draws; the limits count what is here at that moment.
  const latest = useRef(staged.shots)

  const change = useCallback((shots: StagedAttachment[], errors: string[] = []) => {
    latest.current = shots
    setStaged({ shots, errors })
  }, [])

  const clearSubmitted = useCallback(
    (submitted: readonly StagedAttachment[]) => {
      const gone = new Set(submitted.map(({ url }) => url))
      release(latest.current.filter(({ url }) => gone.has(url)))
      change(latest.current.filter(({ url }) => !gone.has(url)))
    },
    [change],
  )

  useEffect(() => () => release(latest.current), [])

  return useMemo(
    () => ({
      ...staged,
      files: staged.shots.map(({ file }) => file),
      addShots(files: Iterable<File>) {
        const { shots, errors } = stageFiles(latest.current, [...files], allowDocuments, URL.createObjectURL)
        change(shots, errors)
      },
      removeShot: (url: string) => clearSubmitted(latest.current.filter(shot => shot.url === url)),
      clear: () => clearSubmitted(latest.current),
      clearSubmitted,
    }),
    [staged, allowDocuments, change, clearSubmitted],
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
