// Assembles a cut on this device, in real time: each take is played, drawn with its caption into a canvas, its sound
// mixed with the soundtrack, and both are recorded into one file.
import type { VideoDocument } from '@quorvane/operating-contracts'
import { captionPainter } from '../cut/caption.ts'
import { containFrame, type Size, videoDimensions } from '../cut/frame.ts'
import { videoSubtitles } from '../cut/subtitles.ts'
import { resolveVideoTimeline, type TimelineScene, validateVideoDocument } from '../cut/timeline.ts'
import { abortReason, CANCELLED, wait, waitFor } from '../cut/waits.ts'
import { type Clip, closeClip, loadClips, type MediaLoader, mediaReady } from './load-clips.ts'
import { RECORDING_PATIENCE_MS, recordStream } from './recorder.ts'
import { type RecordingFormat, recordingFormat } from './recording-format.ts'
import { renderScene } from './render-scene.ts'
import { requireLength } from './require-length.ts'

export interface VideoExportProgress {
  phase: 'loading' | 'rendering' | 'finalizing'
  /** From 0 to 1. */
  fraction: number
}

export interface VideoExportResult {
  blob: Blob
  extension: RecordingFormat['extension']
  /** SubRip; empty without captions. */
  subtitles: string
}

export interface VideoExportOptions {
  document: VideoDocument
  loadMedia: MediaLoader
  signal?: AbortSignal
  onProgress?(progress: VideoExportProgress): void
}

/**
 * Marks on the whole progress, not shares of it: halfway through the film the report is 0.15 + 0.5
 * * 0.8 = 0.55.
 */
const LOADED = 0.15
const RENDERED = 0.95

export async function exportVideoCut(options: VideoExportOptions): Promise<VideoExportResult> {
  // A copy, so that edits during the export can't change what was validated.
  const document = structuredClone(options.document)
  validateVideoDocument(document)
  const { signal: caller, loadMedia } = options
  // One controller ends the whole export. The caller's cancellation, a clip that fails to decode
  // and a failing recorder all abort it, and the waits below end with its reason.
  const ending = new AbortController()
  const { signal } = ending
  const cancel = () => ending.abort(abortReason(caller!, CANCELLED))
  if (caller?.aborted) cancel()
  signal.throwIfAborted()
  if (typeof MediaRecorder === 'undefined' || typeof AudioContext === 'undefined')
    throw new Error('Local video export is unavailable in this runtime.')
  const format = recordingFormat(type => MediaRecorder.isTypeSupported(type))
  const report = (phase: VideoExportProgress['phase'], fraction: number) =>
    options.onProgress?.({ phase, fraction: Math.min(1, Math.max(0, fraction)) })

  // Removed when `ending` aborts in the finally block, so a caller's signal that outlives the
  // export keeps no listener.
  caller?.addEventListener('abort', cancel, { signal })
  const clips = new Map<string, Clip>()
  const audio = new AudioContext()
  let recorder: ReturnType<typeof recordStream> | undefined
  let stream: MediaStream | undefined
  try {
    // A browser may hold audio back until the user has acted, and `resume` may then stay pending:
    // hence the time limit.
    await waitFor<void>({
      signal,
      timeout: RECORDING_PATIENCE_MS,
      late: 'Audio could not start. Start the export again.',
      begin: ({ done, failed }) => void audio.resume().then(done, failed),
    })
    report('loading', 0)
    await loadClips({
      document,
      loadMedia,
      ending,
      clips,
      progress: part => report('loading', part * LOADED),
    })
    // The real lengths let a scene without a trim end run to the end of its take, and let a trim
    // end beyond the file be refused. The subtitles are resolved from the same lengths, so their
    // times match the scenes.
    const durations = new Map([...clips].map(([id, clip]) => [id, clip.duration]))
    const { scenes, duration } = resolveVideoTimeline(document, durations)
    const subtitles = videoSubtitles(document, durations)

    const canvas = openCanvas(videoDimensions(document.aspectRatio))
    const takeOf = ({ mediaId }: TimelineScene) => clips.get(mediaId)!.element as HTMLVideoElement
    // Before anything is recorded, so that a caption that is too long costs no time.
    const painters = scenes.map(scene => scenePainter(canvas, takeOf(scene), scene.scene.caption))

    const mix = mixSound(audio, clips)
    const soundtrack = document.soundtrackMediaId ? clips.get(document.soundtrackMediaId) : undefined
    if (soundtrack) mix.setVolume(soundtrack, document.soundtrackVolume)
    // The canvas gives only a picture track. The sound has to join before the recorder is made,
    // since a recorder fails when tracks are added while it records.
    stream = canvas.capture()
    for (const track of mix.stream.getAudioTracks()) stream.addTrack(track)
    const film = recordStream(stream, format, ending)
    recorder = film

    for (const [index, scene] of scenes.entries()) {
      const take = takeOf(scene)
      const draw = painters[index]!
      // The recorder isn't running during this seek, so the time it takes adds nothing to the
      // film.
      await mediaReady(take, signal, () => {
        take.currentTime = scene.trimStart
      })
      mix.setVolume(clips.get(scene.mediaId)!, scene.scene.volume)
      // The scene's first picture must be in the canvas before recording starts or goes on. For
      // the first scene, `begin` records its short lead from it and pauses again.
      draw()
      if (!index) await film.begin()
      // The take and the soundtrack start together. A soundtrack that has ended is left alone,
      // because `play` would start it from the beginning: a short one is heard once, not looped.
      await Promise.all([
        renderScene(take, scene, signal, draw, position => {
          // A take needs a moment to start, in which the film would stand still. And where the film is ahead of its
          // storyboard, it waits for the take.
          if (position > Math.max(scene.start, film.seconds())) film.run()
          report('rendering', LOADED + (position / duration) * (RENDERED - LOADED))
        }),
        soundtrack && !soundtrack.element.ended && startSoundtrack(soundtrack.element, signal),
      ])
      // What of the take wasn't recorded is made up for with its last picture.
      await wait(1000 * (scene.end - film.seconds()))
      // Holds the film's length still while the next take is sought. The soundtrack pauses with it
      // and goes on from the same place in the next scene.
      await film.pause()
      soundtrack?.element.pause()
      // A take may serve several scenes with different volumes, so it stays silent until the next
      // one sets its own.
      mix.setVolume(clips.get(scene.mediaId)!, 0)
    }
    report('finalizing', RENDERED)
    // Stopping hands over the last chunk, so the file is complete only after this and its length
    // can't be checked sooner.
    const file = await film.finish()
    await requireLength(file.blob, duration, signal)
    report('finalizing', 1)
    return { ...file, subtitles }
  } finally {
    // Ends whatever still waits or listens.
    ending.abort()
    // The abort above has removed the recorder's listeners, so data that `close` still brings out
    // is dropped. Recorder and stream are undefined when loading failed.
    recorder?.close()
    for (const clip of clips.values()) closeClip(clip)
    for (const track of stream?.getTracks() ?? []) track.stop()
    // Not awaited, and its failure is swallowed, so that closing the audio can't replace the
    // export's own result or error.
    void audio.close().catch(() => {})
  }
}

/**
 * Settles when playback has begun, not when it ends, so the scene isn't held up for the length of
 * the soundtrack.
 */
const startSoundtrack = (element: HTMLMediaElement, signal: AbortSignal) =>
  waitFor<void>({
    signal,
    timeout: RECORDING_PATIENCE_MS,
    late: 'Soundtrack playback did not start.',
    begin: ({ done, failed }) => void element.play().then(done, failed),
  })

function openCanvas({ width, height }: Size) {
  const open = () =>
    Object.assign(window.document.createElement('canvas'), { width, height }).getContext('2d', {
      alpha: false,
    })
  // Drawn straight into a canvas that is recorded, a take holds up its page twice as long.
  const context = open()
  const recorded = open()
  if (!context || !recorded?.canvas.captureStream) throw new Error('Video canvas capture is unavailable.')
  return {
    context,
    // Copies the finished picture at once, so the recorded canvas never holds a background still
    // without its take or caption.
    show: () => recorded.drawImage(context.canvas, 0, 0),
    capture: () => recorded.canvas.captureStream(30),
  }
}

function scenePainter(
  { context, show }: ReturnType<typeof openCanvas>,
  take: HTMLVideoElement,
  caption: string,
) {
  const { width, height } = context.canvas
  // Worked out once per scene, so the take's metadata must have loaded. A take of 1920 by 1080 in
  // a frame of 720 by 1280 is scaled by 0.375 to 720 by 405, and stands 437.5 from the top.
  const place = containFrame(take.videoWidth, take.videoHeight, width, height)
  const paintCaption = captionPainter(context, caption, width, height)
  return () => {
    // Covers the last picture, which would otherwise remain in the bars beside a take of another
    // shape.
    context.fillStyle = 'black'
    context.fillRect(0, 0, width, height)
    context.drawImage(take, place.x, place.y, place.width, place.height)
    paintCaption()
    show()
  }
}

/** Heard in the recording alone. Everything is silent until it gets its volume. */
function mixSound(audio: AudioContext, clips: Map<string, Clip>) {
  const out = audio.createMediaStreamDestination()
  const gains = new Map(
    [...clips.values()].map(clip => {
      const gain = new GainNode(audio, { gain: 0 })
      // An element can be given only one such source, so there is one gain for each clip and not
      // for each scene.
      audio.createMediaElementSource(clip.element).connect(gain).connect(out)
      return [clip, gain]
    }),
  )
  return {
    stream: out.stream,
    setVolume(clip: Clip, volume: number) {
      gains.get(clip)!.gain.value = volume
    },
  }
}
