/*
 * Turns the resolved timeline into SubRip cues whose times count from the start of the cut. Scenes
 * without caption text drop out before the numbering, so cue numbers have no gaps. Whatever the
 * timeline refuses is thrown here too.
 */
import type { VideoDocument } from '@quorvane/operating-contracts'
import { plainLines } from './caption.ts'
import { type MediaDurations, resolveVideoTimeline } from './timeline.ts'

const padded = (value: number, length = 2) => String(value).padStart(length, '0')

/** "00:01:01,500" */
export function subtitleTime(seconds: number): string {
  // Rounded once, before the split, so that a carry reaches every part: 59.9996 gives 60000 and
  // thus "00:01:00,000".
  const all = Math.round(seconds * 1000)
  const minutes = Math.floor(all / 60_000)
  const clock = [Math.floor(minutes / 60), minutes % 60, Math.floor(all / 1000) % 60]
  return `${clock.map(part => padded(part)).join(':')},${padded(all % 1000, 3)}`
}

/** The captions as a SubRip file; empty when there are none. */
export const videoSubtitles = (document: VideoDocument, durations?: MediaDurations): string =>
  resolveVideoTimeline(document, durations)
    .scenes.map(({ scene, start, end }) => ({
      // A blank line would end the cue.
      text: plainLines(scene.caption)
        .trim()
        .replace(/\n\s*\n/g, '\n'),
      times: `${subtitleTime(start)} --> ${subtitleTime(end)}`,
    }))
    .filter(({ text }) => text)
    .map(({ text, times }, index) => `${index + 1}\n${times}\n${text}\n`)
    .join('\n')
