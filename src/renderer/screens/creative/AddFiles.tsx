import { useLayoutEffect, useRef, useState } from 'react'
import { FileButton } from '../../conversation/attachments/FileButton.tsx'
import { hasPreview, SAVE_AS_JPEG } from '../../conversation/attachments/file-kinds.ts'
import { useScreenshotUpload } from '../../conversation/attachments/upload.ts'
import { useCreativeLibrary } from '../../data/creative.data.ts'
import { failureMessage } from '../../lib/errors.ts'
import { useScope } from '../../lib/scope.ts'
import styles from './assets.module.css'

/** What the networks take. */
export const ADDED_TYPES = [
  'image/jpeg',
  'image/png',
  'image/webp',
  'image/gif',
  'video/mp4',
  'video/quicktime',
  'video/webm',
]

interface AddFilesProps {
  tooltip: string
  /** Of each file as soon as it is in the library. */
  onAdded?(file: { id: string; mimeType: string }): void
  /** For what must not be sent without them. */
  onAdding?: ((adding: boolean) => void) | undefined
}

/** Brings the founder's own images and videos into the library, from where they are looked for. */
export function AddFiles({ tooltip, onAdded, onAdding }: AddFilesProps) {
  const upload = useScreenshotUpload()
  const { retry: readAgain } = useCreativeLibrary()
  const isHere = useScope()
  const [adding, setAdding] = useState(false)
  const [failure, setFailure] = useState<string | null>(null)
  // The founder goes on meanwhile: a file joins what stands there by then.
  const tell = useRef(onAdded)
  useLayoutEffect(() => {
    tell.current = onAdded
    return () => {
      tell.current = undefined
    }
  })

  async function add(files: File[]) {
    const stillHere = isHere()
    const shown = files.filter(hasPreview)
    setAdding(true)
    onAdding?.(true)
    setFailure(shown.length < files.length ? SAVE_AS_JPEG : null)
    try {
      for (const file of shown) {
        const [id] = await upload([file])
        if (id && stillHere()) tell.current?.({ id, mimeType: file.type })
      }
    } catch (cause) {
      setFailure(failureMessage(cause, 'The file could not be added.'))
    } finally {
      setAdding(false)
      onAdding?.(false)
      void readAgain()
    }
  }

  return (
    <>
      {failure && (
        <span role="alert" className={styles.error}>
          {failure}
        </span>
      )}
      <FileButton
        label="Add images or a video"
        tooltip={tooltip}
        // Greyed out in the chooser, an iPhone’s photo would say nothing of what helps.
        accept={[...ADDED_TYPES, '.heic', '.heif'].join(',')}
        disabled={adding}
        onFiles={files => void add(files)}
      >
        {adding ? 'Adding…' : '+ Add files'}
      </FileButton>
    </>
  )
}
