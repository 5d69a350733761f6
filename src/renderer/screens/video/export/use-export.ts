import type { VideoDocument } from '@quorvane/operating-contracts'
import { exportPatiently, type VideoExportProgress, type VideoExportResult } from '@quorvane/video-cut'
import { useEffect, useRef, useState } from 'react'
import { loadVideoMedia } from './media-files.ts'

export interface ExportedCut extends VideoExportResult {
  url: string
  title: string
  aspectRatio: VideoDocument['aspectRatio']
}

/** The export of one editor: it ends with it. */
export function useExport(onFailure: (cause: unknown) => void) {
  const [progress, setProgress] = useState<VideoExportProgress | null>(null)
  const [cut, setCut] = useState<ExportedCut | null>(null)
  const running = useRef<AbortController>(null)
  useEffect(() => () => running.current?.abort(), [])
  useEffect(() => () => void (cut && URL.revokeObjectURL(cut.url)), [cut])

  return {
    progress,
    cut,
    close: () => setCut(null),
    cancel: () => running.current?.abort(),
    async start(document: VideoDocument) {
      const handle = new AbortController()
      const { signal } = handle
      running.current = handle
      setProgress({ phase: 'loading', fraction: 0 })
      try {
        const result = await exportPatiently(
          { document, loadMedia: loadVideoMedia, signal, onProgress: setProgress },
          // In a hidden window every try is uneven.
          () => !window.document.hidden,
        )
        if (signal.aborted) return
        const { aspectRatio } = document
        const title = document.title || 'Untitled video'
        setCut({ ...result, url: URL.createObjectURL(result.blob), title, aspectRatio })
      } catch (cause) {
        if (!signal.aborted) onFailure(cause)
      } finally {
        setProgress(null)
      }
    },
  }
}
