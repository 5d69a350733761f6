import { wait, waitFor } from '../cut/waits.ts'
import { formatOf, type RecordingFormat } from './recording-format.ts'

const LARGEST = 512 * 1024 ** 2
const CHUNK_MS = 1_000
/** Every film begins with so much of its first picture: an encoder takes no shorter sound. */
const LEAD_MS = 100
export const RECORDING_PATIENCE_MS = 10_000

/** Writes a stream into memory, with pauses that leave no gap in the file. */
export function recordStream(stream: MediaStream, format: RecordingFormat, ending: AbortController) {
  const recorder = new MediaRecorder(stream, {
    mimeType: format.mimeType,
    videoBitsPerSecond: 5_000_000,
    audioBitsPerSecond: 128_000,
  })
  const { signal } = ending
  const chunks: Blob[] = []
  let bytes = 0
  recorder.addEventListener('error', () => ending.abort(new Error('Video recording failed.')), { signal })
  recorder.addEventListener(
    'dataavailable',
    ({ data }) => {
      bytes += data.size
      if (bytes > LARGEST) ending.abort(new Error('The video recording exceeded the 512 MB output limit.'))
      else if (data.size) chunks.push(data)
    },
    { signal },
  )

  const turn = (event: 'start' | 'resume' | 'pause' | 'stop', act: () => void) =>
    waitFor<void>({
      signal,
      timeout: RECORDING_PATIENCE_MS,
      late: 'Video recording did not respond.',
      begin({ done, on }) {
        on(recorder, [event], done)
        act()
      },
    })
  /** In milliseconds: what was recorded up to the last pause, and since when it goes on. */
  let before = -LEAD_MS
  let since: number | undefined
  const seconds = () => (before + (since === undefined ? 0 : performance.now() - since)) / 1000
  async function pause() {
    if (since === undefined) return
    before = 1000 * seconds()
    since = undefined
    await turn('pause', () => recorder.pause())
  }
  return {
    /**
     * Makes the encoder ready, which takes seconds on a busy machine. All but its first picture would be lost until
     * then, and the film would run on: so it gets that one, and stands still.
     */
    async begin() {
      since = performance.now()
      const started = turn('start', () => recorder.start(CHUNK_MS))
      await Promise.all([started, wait(LEAD_MS).then(pause)])
    },
    run() {
      if (since !== undefined) return
      since = performance.now()
      recorder.resume()
    },
    pause,
    /** How long the film is by now. */
    seconds,
    async finish() {
      await turn('stop', () => recorder.stop())
      signal.throwIfAborted()
      const written = formatOf(recorder.mimeType || format.mimeType)
      const blob = new Blob(chunks, { type: written.mimeType })
      if (!blob.size) throw new Error('Video recording produced an empty file.')
      return { blob, extension: written.extension }
    },
    close() {
      if (recorder.state !== 'inactive') recorder.stop()
    },
  }
}
