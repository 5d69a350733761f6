// Films on the real platform: what is rendered is looked at and listened to.
import { readFileSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { openTestApplication, type TestApplication } from '@quorvane/desktop-platform/testing'
import type { FilmMeans, FilmStudio } from '@quorvane/native-runtime'
import { newVideoDocument, newVideoScene } from '@quorvane/operating-contracts'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { harbourMedia } from '../../../packages/api-server/sample/harbour-clips.ts'
import { FILM_PATIENCE_MS, lookAtFilm, measureFilm } from '../testing/measure-film.ts'
import { createFilmStudio } from './film-studio.ts'

vi.setConfig({ testTimeout: FILM_PATIENCE_MS })

let application: TestApplication
let films: FilmStudio
const files = new Map<string, { bytes: Uint8Array<ArrayBuffer>; type: string }>()
const means: FilmMeans = {
  signal: new AbortController().signal,
  async read(mediaId) {
    const file = files.get(mediaId)
    if (!file) throw new Error('There is no such file.')
    return { body: new Blob([file.bytes]).stream(), type: file.type }
  },
}

beforeAll(async () => {
  const none = () => new Response(null, { status: 404 })
  application = await openTestApplication({ app: none, studio: none })
  films = createFilmStudio(application.platform.offscreen, path.resolve('dist/pages/video.js'))
  for (const { title, bytes } of await harbourMedia())
    files.set(title, {
      bytes: new Uint8Array(bytes),
      type: title.endsWith('.wav') ? 'audio/wav' : 'video/webm',
    })
})
afterAll(() => application.close())

test('a cut has the length, picture, captions and sound of its storyboard', async () => {
  const scene = (id: string, caption: string) => ({
    ...newVideoScene(id, 1),
    title: id,
    caption,
    mediaIds: [id],
    selectedMediaId: id,
    trimStartSeconds: 0.5,
    trimEndSeconds: 2,
  })
  const document = {
    ...newVideoDocument('Spring', '9:16'),
    soundtrackMediaId: 'Slow chord.wav',
    scenes: [scene('Sail at dawn.webm', 'The first boats are back.'), scene('Lights on the pier.webm', '')],
  }
  const film = await films.render(document, means)
  const measured = await measureFilm(application.platform.offscreen, films, film, [0.7, 2.2])
  expect(Math.abs(measured.seconds - 3)).toBeLessThan(1 / 3)
  expect(measured.loudness).toBeGreaterThan(0.01)
  expect(measured.pictures).toMatchObject([
    { width: 432, height: 768, hasCaption: true },
    { width: 432, height: 768, hasCaption: false },
  ])
  for (const { contrast } of measured.pictures) expect(contrast).toBeGreaterThan(10)
})

test('shows what a film begins with', async () => {
  for (const { bytes, type } of files.values()) {
    if (!type.startsWith('video/')) continue
    const film = new Blob([bytes], { type })
    const { pictures } = await lookAtFilm(films, film, [0])
    expect(pictures[0]!.contrast).toBeGreaterThan(10)
  }
})

test('shows nothing of a clip of which it can only play the sound', async () => {
  const { bytes } = files.get('Slow chord.wav')!
  const read = async () => ({ body: new Blob([bytes]).stream(), type: 'video/quicktime' })
  await expect(films.stills('clip', [], { ...means, read })).rejects.toThrow('This clip shows no picture.')
})

/** As on a busy machine, where the recorder needs seconds to make its encoder ready. */
const LATE_RECORDER = `MediaRecorder.prototype.addEventListener = function (type, heard, options) {
  const late = event => setTimeout(heard, 2000, event)
  EventTarget.prototype.addEventListener.call(this, type, type === 'start' ? late : heard, options)
}
`

test('a short film has its length although the recorder says late that it has started', async () => {
  const script = path.join(application.folder, 'late-recorder.js')
  writeFileSync(script, LATE_RECORDER + readFileSync(path.resolve('dist/pages/video.js'), 'utf8'))
  const busy = createFilmStudio(application.platform.offscreen, script)
  const scene = (id: string, caption: string, trimEndSeconds: number) => ({
    ...newVideoScene(id, 1),
    caption,
    mediaIds: [id],
    selectedMediaId: id,
    trimEndSeconds,
  })
  const scenes = [scene('Sail at dawn.webm', 'Off they go.', 1), scene('Lights on the pier.webm', '', 2.5)]
  const film = await busy.render({ ...newVideoDocument('Spring', '9:16'), scenes }, means)
  const { seconds, pictures } = await measureFilm(application.platform.offscreen, films, film, [0.6, 1.6])
  expect(Math.abs(seconds - 3.5)).toBeLessThan(1 / 3)
  expect(pictures).toMatchObject([{ hasCaption: true }, { hasCaption: false }])
})

test('says why a cut could not be made, and lets go of one that is no longer wanted', async () => {
  const scene = { ...newVideoScene('a', 1), title: 'A', mediaIds: ['gone'], selectedMediaId: 'gone' }
  const document = { ...newVideoDocument('Spring', '9:16'), scenes: [scene] }
  await expect(films.render(document, means)).rejects.toThrow('A clip could not be loaded.')
  const ending = new AbortController()
  const endless = { ...means, read: () => new Promise<never>(() => {}), signal: ending.signal }
  const film = films.render(document, endless)
  setTimeout(() => ending.abort(new Error('The application closes.')), 1500)
  await expect(film).rejects.toThrow('The application closes.')
})

test('ends as soon as it is stopped, also while its page still loads', async () => {
  const ending = new AbortController()
  const stoppedEarly = createFilmStudio(
    {
      open: options =>
        application.platform.offscreen.open({
          ...options,
          onRequest() {
            ending.abort(new Error('The founder stopped it.'))
            return new Promise(() => {})
          },
        }),
    },
    '',
  )
  const film = stoppedEarly.render(newVideoDocument('Spring', '9:16'), { ...means, signal: ending.signal })
  await expect(film).rejects.toThrow('The founder stopped it.')
})
