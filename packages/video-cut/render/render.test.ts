/*
 * Checks the path from recording a scene to handing over a film, without a browser. A fake video
 * advances on the fake clock, so that renderScene can be driven through full, short, stalled and
 * aborted playback in no real time. The choice of format, the check of the finished length and the
 * repeated export are then tested alone, each with small stubs in place of the browser's parts.
 * Most cases turn an error into its message, so that success and failure are compared as plain
 * text.
 */
import { newVideoScene, type VideoDocument } from '@quorvane/operating-contracts'
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { exportPatiently } from './export-patiently.ts'
import { recordingFormat } from './recording-format.ts'
import { PlaybackInterrupted, renderScene } from './render-scene.ts'
import { requireLength } from './require-length.ts'

/** Plays by the test's clock, until its own end. */
class PlayedVideo extends EventTarget {
  currentTime = 1
  ended = false
  stopsAt = 99
  endsAt = 99
  isPlaying = false
  async play() {
    this.isPlaying = true
    setInterval(() => {
      // The interval keeps firing after a pause, a stop or the end, and this guard is what holds
      // the position still. Otherwise each 5 ms adds 0.005 s, which is playback at normal speed.
      if (!this.isPlaying || this.ended || this.currentTime >= this.stopsAt) return
      this.currentTime += 0.005
      if (this.currentTime < this.endsAt) return
      this.ended = true
      this.dispatchEvent(new Event('ended'))
    }, 5)
  }
  pause() {
    this.isPlaying = false
  }
}

describe('recording a scene from its first to its third second', () => {
  beforeEach(() => {
    vi.useFakeTimers()
  })

  // The given fields replace the defaults after construction. Both stops default to 99, which 8 s
  // of playback from second 1 can't reach, so a case sets just the one it is about.
  async function record(fields: Partial<PlayedVideo>, signal = new AbortController().signal) {
    const video = Object.assign(new PlayedVideo(), fields)
    const scene = { ...newVideoScene('a', 1), title: 'A' }
    const draw = vi.fn()
    const positions: number[] = []
    const outcome = renderScene(
      video as unknown as HTMLVideoElement,
      { scene, mediaId: 'm', trimStart: 1, trimEnd: 3, start: 10, end: 12 },
      signal,
      draw,
      position => positions.push(position),
    ).then(
      () => 'recorded',
      (error: Error) => error.message,
    )
    // The 8 s outlast the 7 s timeout that renderScene asks for with a 2 s take, so that even
    // hanging playback has run out before the outcome is awaited.
    await vi.advanceTimersByTimeAsync(8_000)
    expect(video.isPlaying).toBe(false)
    return { outcome: await outcome, frames: draw.mock.calls.length, positions }
  }

  it('draws thirty pictures a second and ends on its trim end', async () => {
    const { outcome, frames, positions } = await record({})
    expect(outcome).toBe('recorded')
    // Two seconds at thirty a second make about 60 pictures; the bounds leave room for timers that
    // round.
    expect(frames).toBeGreaterThan(55)
    expect(frames).toBeLessThan(70)
    expect(positions).toEqual(positions.toSorted((one, other) => one - other))
    // The scene lies at 10 to 12 on the timeline but at 1 to 3 in its file, so a last position of
    // 12 shows that file time was converted.
    expect(positions.at(-1)).toBeCloseTo(12, 2)
  })

  // An end is accepted from 3 - 0.025 = 2.975 on, so 2.985 passes and 2.9 fails. The clip that
  // stops at 2 drifts by more than 0.75 s about 1.75 s after the start, before the 1.5 s stall
  // limit is reached, hence the message about interruption.
  it.each<[string, Partial<PlayedVideo>, string]>([
    ['its file ends a moment early', { endsAt: 2.985 }, 'recorded'],
    ['its file ends too early', { endsAt: 2.9 }, 'The clip ended before the trim end for A.'],
    [
      'it stands still',
      { stopsAt: 2 },
      'Video playback was interrupted. Keep the studio open while exporting.',
    ],
  ])('answers when %s', async (_what, fields, expected) => {
    expect((await record(fields)).outcome).toBe(expected)
  })

  it('stops with the reason of whoever stops it', async () => {
    const ending = new AbortController()
    // Half a second allows about 15 pictures, so fewer than 20 shows that drawing stopped with the
    // abort.
    setTimeout(() => ending.abort(new Error('Enough.')), 500)
    const { outcome, frames } = await record({}, ending.signal)
    expect(outcome).toBe('Enough.')
    expect(frames).toBeLessThan(20)
  })
})

it('records MP4 where the browser can, and WebM otherwise', () => {
  expect(recordingFormat(() => true)).toEqual({
    mimeType: 'video/mp4;codecs=avc1.42001f,mp4a.40.2',
    extension: 'mp4',
  })
  expect(recordingFormat(type => type.includes('vp8'))).toEqual({
    mimeType: 'video/webm;codecs=vp8,opus',
    extension: 'webm',
  })
  expect(() => recordingFormat(() => false)).toThrow('does not support a video recording format')
})

// A third of a second is allowed either way: 3.2 and 3.8 are off by 0.3 and pass, while 3.1 is off
// by 0.4 and 4.5 by a whole second.
it.each([
  [3.2, 'handed over'],
  [3.8, 'handed over'],
  [3.1, 'This device was too busy to record the film at its right length. Export it again.'],
  [4.5, 'This device was too busy to record the film at its right length. Export it again.'],
])('a film of 3.5 s that came out %s s long', async (duration, expected) => {
  const video = { readyState: 4, duration, pause() {}, load() {}, removeAttribute() {} }
  vi.stubGlobal('document', { createElement: () => Object.assign(new EventTarget(), video) })
  const outcome = requireLength(new Blob(['film']), 3.5, new AbortController().signal)
  expect(
    await outcome.then(
      () => 'handed over',
      (error: Error) => error.message,
    ),
  ).toBe(expected)
  vi.unstubAllGlobals()
})

it.each([
  ['records again what a busy machine interrupted', [new PlaybackInterrupted('busy')], true, 'film'],
  ['gives up at once in a hidden window', [new PlaybackInterrupted('hidden')], false, 'hidden'],
  ['gives up at once where a clip is broken', [new Error('broken')], true, 'broken'],
])('%s', async (_case, failures, mayHelp, outcome) => {
  const record = async () => {
    // Each attempt uses up one failure, and an attempt without one delivers the film. A second
    // attempt in the last two cases would therefore answer "film" instead of the error's message.
    const failure = failures.shift()
    if (failure) throw failure
    return { blob: new Blob(['film']), extension: 'webm' as const, subtitles: '' }
  }
  const options = { document: {} as VideoDocument, loadMedia: async () => new Blob() }
  const film = exportPatiently(options, () => mayHelp, record)
  expect(await film.then(({ blob }) => blob.text()).catch((error: Error) => error.message)).toBe(outcome)
})
