/*
 * Downloads the files of a cut one after another and opens each in a media element, kept with its
 * object URL and its length. A file must pass the size and type checks before it gets an element.
 * The clips go into the caller's map, and the caller has to close them, after a failure too.
 */
import type { VideoDocument } from '@quorvane/operating-contracts'
import { resolveMediaDuration } from '../cut/media-duration.ts'
import { VIDEO_EXPORT_LIMITS } from '../cut/timeline.ts'
import { waitFor } from '../cut/waits.ts'

export type MediaLoader = (id: string, signal: AbortSignal) => Promise<Blob>

const PATIENCE_MS = 30_000
const HAS_PICTURE = 2

/** Sets a source or a position, and waits until the element can show what is there. */
export const mediaReady = (element: HTMLMediaElement, signal: AbortSignal, trigger: () => void) =>
  waitFor<void>({
    signal,
    timeout: PATIENCE_MS,
    late: 'Media loading or seeking timed out.',
    begin({ done, on }) {
      // Any of these events may come before the element is ready, so each one only prompts a look
      // at its state.
      const check = () => element.readyState >= HAS_PICTURE && !element.seeking && done()
      on(element, ['loadedmetadata', 'loadeddata', 'canplay', 'seeked'], check)
      trigger()
      // What is ready at once may send no further event. A second `done` does no harm, as the
      // promise settles once.
      check()
    },
  })

export interface Clip {
  element: HTMLMediaElement
  address: string
  duration: number
}

interface Loading {
  document: VideoDocument
  loadMedia: MediaLoader
  /** Stops the whole export. */
  ending: AbortController
  /** Filled one by one, so that whatever was opened can be closed. */
  clips: Map<string, Clip>
  progress(fraction: number): void
}

/** Opens each take and the soundtrack once. */
export async function loadClips({ document, loadMedia, ending, clips, progress }: Loading) {
  const { signal } = ending
  const takes = document.scenes.map(scene => scene.selectedMediaId!)
  // Scenes with takes a, b and a and a soundtrack s give a, b and s: each is loaded and counted
  // once, and progress goes 1/3, 2/3, 1.
  const ids = [...new Set([...takes, ...(document.soundtrackMediaId ? [document.soundtrackMediaId] : [])])]
  let bytes = 0
  for (const [index, id] of ids.entries()) {
    const blob = await waitFor<Blob>({
      signal,
      timeout: PATIENCE_MS,
      late: 'Media download timed out.',
      begin: ({ done, failed }) => void loadMedia(id, signal).then(done, failed),
    })
    bytes += blob.size
    if (bytes > VIDEO_EXPORT_LIMITS.mediaBytes)
      throw new Error('Selected media exceeds the 512 MB export budget.')
    const isSound = id === document.soundtrackMediaId
    if (!blob.size || !blob.type.startsWith(isSound ? 'audio/' : 'video/'))
      throw new Error(`The selected ${isSound ? 'soundtrack must be audio' : 'take must be video'}.`)

    const element = window.document.createElement(isSound ? 'audio' : 'video')
    const clip = { element, address: URL.createObjectURL(blob), duration: 0 }
    // Entered before the waits below, so that a file that fails to load is closed as well. Its
    // duration stays 0 until it is resolved.
    clips.set(id, clip)
    // `mediaReady` doesn't listen for errors: this abort ends its wait, and also stops the export
    // when decoding fails later during playback.
    element.addEventListener(
      'error',
      () => ending.abort(new Error('A selected media file failed to decode during export.')),
      { signal },
    )
    element.preload = 'auto'
    if (element instanceof HTMLVideoElement) element.playsInline = true
    await mediaReady(element, signal, () => {
      element.src = clip.address
      element.load()
    })
    clip.duration = await resolveMediaDuration(element, signal)
    progress((index + 1) / ids.length)
  }
}

/** Frees its decoder and its bytes. */
export function closeClip({ element, address }: Pick<Clip, 'element' | 'address'>) {
  element.pause()
  // Taking the attribute away doesn't unload the file; the `load` after it does.
  element.removeAttribute('src')
  element.load()
  URL.revokeObjectURL(address)
}
