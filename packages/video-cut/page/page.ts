// What the unseen page of a device does with films. Whoever opened it calls these, and answers its requests for files.
import type { VideoDocument } from '@quorvane/operating-contracts'
import { exportVideoCut } from '../render/export-cut.ts'
import { PlaybackInterrupted } from '../render/render-scene.ts'
import { takeStills } from './stills.ts'

/** A busy machine may need many tries; those of a short film take seconds. */
const LEAST_TRIES = 5
const PATIENCE_MS = 5 * 60_000

async function loadMedia(id: string, signal: AbortSignal): Promise<Blob> {
  const answer = await fetch(`media/${encodeURIComponent(id)}`, { signal }).catch(() => null)
  if (!answer?.ok) throw new Error('A clip could not be loaded.')
  const type = answer.headers.get('content-type')?.split(';')[0]?.trim()
  return new Blob([await answer.blob()], { type })
}

let film: Blob | undefined

async function render(document: VideoDocument): Promise<{ mimeType: string; bytes: number }> {
  const until = performance.now() + PATIENCE_MS
  for (let tries = 1; ; tries++)
    try {
      film = (await exportVideoCut({ document, loadMedia })).blob
      return { mimeType: film.type, bytes: film.size }
    } catch (cause) {
      if (!(cause instanceof PlaybackInterrupted)) throw cause
      if (tries >= LEAST_TRIES && performance.now() > until)
        throw new Error('This device was too busy to record an even film.')
    }
}

/** A part of the rendered film in Base64: the line to the page takes no whole one. */
const read = (start: number, end: number) =>
  new Promise<string>((done, failed) => {
    const reader = new FileReader()
    reader.onload = () => done((reader.result as string).split(',')[1] ?? '')
    reader.onerror = () => failed(reader.error)
    reader.readAsDataURL(film!.slice(start, end))
  })

const page = {
  render,
  read,
  stills: async (mediaId: string, seconds: number[]) =>
    takeStills(await loadMedia(mediaId, AbortSignal.timeout(60_000)), seconds),
}
Object.assign(globalThis, { videoPage: page })
