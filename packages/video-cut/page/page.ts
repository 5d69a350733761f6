// What the unseen page of a device does with films. Whoever opened it calls these, and answers its requests for files.
import type { VideoDocument } from '@quorvane/operating-contracts'
import { exportPatiently } from '../render/export-patiently.ts'
import { takeStills } from './stills.ts'

async function loadMedia(id: string, signal: AbortSignal): Promise<Blob> {
  const answer = await fetch(`media/${encodeURIComponent(id)}`, { signal }).catch(() => null)
  if (!answer?.ok) throw new Error('A clip could not be loaded.')
  const type = answer.headers.get('content-type')?.split(';')[0]?.trim()
  return new Blob([await answer.blob()], { type })
}

let film: Blob | undefined

async function render(document: VideoDocument): Promise<{ mimeType: string; bytes: number }> {
  film = (await exportPatiently({ document, loadMedia })).blob
  return { mimeType: film.type, bytes: film.size }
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
