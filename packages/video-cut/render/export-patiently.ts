import { exportVideoCut, type VideoExportOptions, type VideoExportResult } from './export-cut.ts'
import { PlaybackInterrupted } from './render-scene.ts'

/** A busy machine may need many tries; those of a short film take seconds. */
const LEAST_TRIES = 5
const PATIENCE_MS = 5 * 60_000

/** Records a film again that a busy machine recorded unevenly, as long as another try may help. */
export async function exportPatiently(
  options: VideoExportOptions,
  mayHelp = () => true,
  record = exportVideoCut,
): Promise<VideoExportResult> {
  const until = performance.now() + PATIENCE_MS
  for (let tries = 1; ; tries++)
    try {
      return await record(options)
    } catch (cause) {
      if (!(cause instanceof PlaybackInterrupted) || !mayHelp()) throw cause
      if (tries >= LEAST_TRIES && performance.now() > until)
        throw new Error('This device was too busy to record an even film.')
    }
}
