/*
 * Checks the pure parts of a video cut: the timeline's limits and length, subtitle text, caption
 * wrapping and direction, and the placing of a picture in a frame. No media is loaded; durations
 * are handed in as a map and text is measured by counting characters, so the expected numbers can
 * be worked out by hand.
 */
import {
  newVideoDocument,
  newVideoScene,
  type VideoDocument,
  type VideoScene,
} from '@quorvane/operating-contracts'
import { describe, expect, it } from 'vitest'
import { captionPainter, wrapCaption } from './caption.ts'
import { containFrame } from './frame.ts'
import { subtitleTime, videoSubtitles } from './subtitles.ts'
import { resolveVideoTimeline } from './timeline.ts'

/**
 * Scenes share the media id `m`, the one key that `outcome` gives a duration for, and last two
 * seconds unless a case changes the trims.
 */
const scene = (id: string, fields: Partial<VideoScene> = {}): VideoScene => ({
  ...newVideoScene(id, 1),
  title: id,
  mediaIds: ['m'],
  selectedMediaId: 'm',
  trimEndSeconds: 2,
  ...fields,
})
const cut = (scenes: VideoScene[], fields: Partial<VideoDocument> = {}) =>
  ({ ...newVideoDocument('Cut', '16:9'), scenes, ...fields }) as VideoDocument
/**
 * Answers either the duration or the error's message, so one table column can expect both. Leaving
 * `seconds` out passes no map at all, which differs from passing a length of 0.
 */
const outcome = (document: VideoDocument, seconds?: number) => {
  try {
    return resolveVideoTimeline(document, seconds === undefined ? undefined : new Map([['m', seconds]]))
      .duration
  } catch (error) {
    return (error as Error).message
  }
}
/**
 * The index keeps the ids distinct; otherwise the check for repeated scenes would fail these cases
 * before their own limit is reached.
 */
const many = (count: number) => Array.from({ length: count }, (_, index) => scene(`s${index}`))

describe('a cut', () => {
  // Both sides of a limit are tried where it matters. A trim end of 2 passes with a file of 1.9995
  // seconds but fails with 1.998, so a small overrun is tolerated. Four scenes of 75.1 seconds
  // make 300.4 and fail, while three of 100 make exactly 300 and pass. An open end takes the
  // file's length: 9 less a start of 1 gives 8.
  it.each<[string, VideoDocument, number | undefined, number | string]>([
    ['no scenes', cut([]), 9, 'Choose between 1 and 40 scenes to export.'],
    ['41 scenes', cut(many(41)), 9, 'Choose between 1 and 40 scenes to export.'],
    ['40 scenes', cut(many(40)), 9, 80],
    ['no take', cut([scene('A', { selectedMediaId: null })]), 9, 'Select a take for A before exporting.'],
    [
      'a take of another scene, untitled',
      cut([scene('A', { title: '', mediaIds: [] })]),
      9,
      'Select a take for scene 1 before exporting.',
    ],
    [
      'too loud a soundtrack, although none is chosen',
      cut([scene('A')], { soundtrackVolume: 1.2 }),
      9,
      'Soundtrack volume must be between 0 and 1.',
    ],
    ['a scene twice', cut([scene('A'), scene('A')]), 9, 'Every scene must have a unique identity.'],
    ['too loud a take', cut([scene('A', { volume: 1.5 })]), 9, 'Invalid audio volume for A.'],
    [
      'an open end and no length',
      cut([scene('A', { trimEndSeconds: null })]),
      undefined,
      'Load media duration or set a trim end for A.',
    ],
    ['an open end', cut([scene('A', { trimEndSeconds: null, trimStartSeconds: 1 })]), 9, 8],
    ['trims alone', cut([scene('A')]), undefined, 2],
    ['an end half a millisecond late', cut([scene('A')]), 1.9995, 2],
    [
      'an end that is too late',
      cut([scene('A')]),
      1.998,
      'Trim end exceeds the actual media duration for A.',
    ],
    ['a file without length', cut([scene('A')]), 0, 'Missing or unreadable media duration for A.'],
    [
      'an end before the start',
      cut([scene('A', { trimStartSeconds: 3 })]),
      9,
      'Trim A to between 0.1 and 300 seconds.',
    ],
    [
      'more than five minutes',
      cut(many(4).map(one => ({ ...one, trimEndSeconds: 75.1 }))),
      99,
      'The assembled video exceeds 300 seconds (five minutes).',
    ],
    ['five minutes', cut(many(3).map(one => ({ ...one, trimEndSeconds: 100 }))), 100, 300],
  ])('with %s', (_what, document, seconds, expected) => {
    expect(outcome(document, seconds)).toEqual(expected)
  })

  it('takes a tenth of a second, however it is computed', () => {
    // In floating point 0.3 - 0.2 comes out slightly below 0.1, so a strict comparison with the
    // minimum would refuse this scene.
    const shortest = scene('A', { trimStartSeconds: 0.2, trimEndSeconds: 0.3 })
    expect(outcome(cut([shortest]), 9)).toBeCloseTo(0.1)
  })
})

it('writes subtitles that span their scenes, numbered without gaps', () => {
  // The blank line inside A's caption has to go, since a blank line ends a subtitle entry. B shows
  // nothing and takes no number, but its two seconds still count: C starts at 4 and ends at 4 +
  // 61.5 = 65.5 seconds.
  const scenes = [
    scene('A', { caption: 'One\r\n\r\ntwo ' }),
    scene('B', { caption: ' \n ' }),
    scene('C', { caption: 'Three', trimEndSeconds: 61.5 }),
  ]
  expect(videoSubtitles(cut(scenes))).toBe(
    '1\n00:00:00,000 --> 00:00:02,000\nOne\ntwo\n\n2\n00:00:04,000 --> 00:01:05,500\nThree\n',
  )
  expect(videoSubtitles(cut([scene('A')]))).toBe('')
  // Times are rounded to whole milliseconds, so 12.3456 becomes 12,346 and 0.0004 becomes zero.
  expect([61.5, 12.3456, 0.0004, 3600].map(subtitleTime)).toEqual([
    '00:01:01,500',
    '00:00:12,346',
    '00:00:00,000',
    '01:00:00,000',
  ])
})

it('wraps captions at spaces, and words only where they are wider than a line', () => {
  const wrap = (caption: string) => wrapCaption(caption, 5, text => [...text].length)
  expect(wrap('a bc  de\n\n f')).toEqual(['a bc', 'de', 'f'])
  // `cdefgh` is six wide and is split after five; the leftover `h` stays open as a line, so `i`
  // still joins it.
  expect(wrap('ab cdefgh i')).toEqual(['ab', 'cdefg', 'h i'])
  expect(wrap('⛵⛵⛵⛵⛵⛵')).toEqual(['⛵⛵⛵⛵⛵', '⛵'])
  // Even one character is wider than this line, yet each gets a line of its own, with no empty
  // lines between.
  expect(wrapCaption('ab', 0.5, text => text.length)).toEqual(['a', 'b'])
})

// Digits are not letters, so the second caption is judged by the word after the year; a caption
// without letters falls back to left to right.
it.each([
  ['The boats are back.', 'ltr'],
  ['2027: السفن عادت.', 'rtl'],
  ['הסירות חזרו.', 'rtl'],
  ['…', 'ltr'],
])('ends the sentence of “%s” where its readers do', (caption, direction) => {
  const drawn: string[] = []
  // Only what the painter touches is faked. `fillText` notes the direction in force at the moment
  // of drawing, and starting from `inherit` shows that the painter set it.
  const context = {
    direction: 'inherit',
    save() {},
    restore() {},
    fillRect() {},
    measureText: (text: string) => ({ width: text.length }),
    fillText: () => drawn.push(context.direction),
  }
  // The first call only fits the text; the second pair of brackets runs the returned painter.
  captionPainter(context as unknown as CanvasRenderingContext2D, caption, 720, 1280)()
  expect(drawn).toEqual([direction])
})

it('draws a picture whole and centred', () => {
  // The width decides the scale: 720 / 1920 = 0.375, so the height is 1080 × 0.375 = 405, and
  // (1280 - 405) / 2 = 437.5 is left above.
  expect(containFrame(1920, 1080, 720, 1280)).toEqual({ x: 0, y: 437.5, width: 720, height: 405 })
  expect(() => containFrame(0, 1080, 720, 1280)).toThrow('The video has invalid frame dimensions.')
})
