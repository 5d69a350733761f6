import { waitFor } from '../cut/waits.ts'
import { formatOf, type RecordingFormat } from './recording-format.ts'

const LARGEST = 512 * 1024 ** 2
const CHUNK_MS = 1_000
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
  return {
    run: () =>
      recorder.state === 'paused'
        ? turn('resume', () => recorder.resume())
        : turn('start', () => recorder.start(CHUNK_MS)),
    pause: () => turn('pause', () => recorder.pause()),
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
