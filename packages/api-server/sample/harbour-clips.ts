// Three short films of a harbour, drawn for the sample.
import { webmOf } from './webm.ts'

const WIDTH = 640
const HEIGHT = 360
const RATE = 10
/**
 * At `RATE` pictures a second, 40 pictures make a film of 4 seconds.
 */
const FRAMES = 40

/**
 * One picture as SVG text for a moment of the film. `progress` starts at 0 and ends at 39/40 =
 * 0.975, so it never reaches 1.
 */
type Drawing = (progress: number) => string

const page = (sky: [string, string], content: string) =>
  `<svg xmlns="http://www.w3.org/2000/svg" width="${WIDTH}" height="${HEIGHT}">
    <linearGradient id="sky" x2="0" y2="1"><stop stop-color="${sky[0]}"/><stop offset="1" stop-color="${sky[1]}"/></linearGradient>
    <rect width="100%" height="100%" fill="url(#sky)"/>${content}</svg>`

/**
 * Ten crests of 80 make a band 800 wide that starts at least 80 further left than the shift. As
 * the remainder stays between -80 and 80, the band reaches from the left edge to at least 640 and
 * leaves no gap. The shape repeats every 80, so the wrap can't be seen.
 */
const wave = (y: number, shift: number, colour: string) => {
  const crests = Array.from({ length: 10 }, () => 'q 20 -8 40 0 t 40 0').join(' ')
  return `<path d="M ${-80 + (shift % 80)} ${y} ${crests} V ${HEIGHT} H -80 Z" fill="${colour}"/>`
}

/**
 * `x` and `y` mark the foot of the mast: the sails rise above it and the hull dips 12 below,
 * before scaling.
 */
const boat = (x: number, y: number, scale: number, sail = '#fbf6ec') =>
  `<g transform="translate(${x} ${y}) scale(${scale})">
    <path d="M 2 -92 L 46 -14 H 2 Z" fill="${sail}"/><path d="M -4 -78 L -34 -14 H -4 Z" fill="${sail}" opacity="0.82"/>
    <rect x="-2" y="-96" width="3" height="96" fill="#4a3a30"/><path d="M -48 -8 H 54 L 38 12 H -34 Z" fill="#8c3b2e"/></g>`

/**
 * What comes later covers what came before, so the boat sails between the first wave and the two
 * in front. The sine lets it bob by 4 up and down.
 */
const arriving: Drawing = progress =>
  page(
    ['#f3b27a', '#f8dfb8'],
    `<circle cx="470" cy="${150 + progress * 14}" r="42" fill="#fdf0cf"/>
    ${wave(214, progress * 40, '#5f8a99')}
    ${boat(90 + progress * 250, 236 + Math.sin(progress * 12) * 4, 1.1)}
    ${wave(246, 40 - progress * 60, '#3f6c7d')}${wave(296, progress * 80, '#2d5364')}`,
  )

const mooring: Drawing = progress => {
  const berths = Array.from({ length: 5 }, (_, index) => {
    // The berths fill from left to right: the first is taken from picture 4, the last from picture
    // 31, so the full pier stays in view for the last nine pictures.
    const taken = progress * 6 > index + 0.5
    const x = 84 + index * 118
    return `<rect x="${x - 44}" y="206" width="88" height="26" rx="6" fill="${taken ? '#d98e32' : '#3f8f63'}"/>
      <text x="${x}" y="225" font-family="sans-serif" font-size="17" font-weight="700" text-anchor="middle" fill="#fff">${index + 11}</text>
      ${taken ? boat(x, 186 + Math.sin(progress * 10 + index) * 2, 0.8) : ''}`
  })
  return page(
    ['#bcd9e2', '#e9f1ee'],
    `${wave(170, progress * 40, '#7fb0bd')}<rect y="196" width="${WIDTH}" height="46" fill="#a98a68"/>
    ${berths.join('')}${wave(262, 30 - progress * 50, '#5d94a5')}${wave(310, progress * 60, '#41788a')}`,
  )
}

const evening: Drawing = progress => {
  const lights = Array.from({ length: 9 }, (_, index) => {
    // Light 0 is still dark in the first picture, where 0 > 0 fails. The ninth goes on at picture
    // 33.
    const isLit = progress * 10 > index
    return `<circle cx="${50 + index * 68}" cy="196" r="${isLit ? 6 : 3}" fill="${isLit ? '#ffd98a' : '#5a6478'}"/>`
  })
  return page(
    ['#1d2740', '#4b4a6b'],
    `<circle cx="130" cy="76" r="22" fill="#f2ead2"/><rect y="200" width="${WIDTH}" height="10" fill="#2b2a3c"/>
    ${lights.join('')}${boat(420, 232 + Math.sin(progress * 9) * 3, 1, '#cfcbd8')}
    ${wave(244, progress * 50, '#26334f')}${wave(300, 50 - progress * 50, '#1b2740')}`,
  )
}

const WORDS_AT = 548
/**
 * The window cut from a drawing is 202.5 by 360, the same proportion as 360 by 640, so it fills
 * the picture without bars. Its left edge may be at most 640 - 202.5 = 437.5, or it would reach
 * past the drawing.
 */
const UPRIGHT = { width: 360, height: 640 }

/** The middle of a drawing for a telephone held upright, with words over it. */
const upright =
  (draw: Drawing, left: number, caption = ''): Drawing =>
  progress =>
    `<svg xmlns="http://www.w3.org/2000/svg" width="360" height="640">
      <svg width="360" height="640" viewBox="${left} 0 202.5 360">${draw(progress)}</svg>
      ${
        caption &&
        `<rect x="22" y="${WORDS_AT}" width="316" height="40" opacity="0.76"/>
        <text x="180" y="${WORDS_AT + 26}" font-family="sans-serif" font-size="17" font-weight="600" text-anchor="middle" fill="#fff">${caption}</text>`
      }</svg>`

async function film(draws: Drawing[], size = { width: WIDTH, height: HEIGHT }) {
  // Only the sample needs it, and a server starts faster without.
  const { default: sharp } = await import('sharp')
  // The drawings follow one another, each with its own progress from 0, so two of them give 80
  // pictures. `Promise.all` keeps them in order although they are encoded at the same time.
  // `flatten` removes the alpha channel.
  const pictures = await Promise.all(
    draws.flatMap(draw =>
      Array.from({ length: FRAMES }, (_, index) =>
        sharp(Buffer.from(draw(index / FRAMES)))
          .flatten()
          .webp({ quality: 60, effort: 0 })
          .toBuffer(),
      ),
    ),
  )
  return webmOf(pictures, { ...size, rate: RATE })
}

/**
 * Pitches in hertz. With two notes a second the row takes 3 seconds and is heard four times in
 * twelve.
 */
const NOTES = [220, 277.2, 329.6, 440, 329.6, 277.2]
const SAMPLES = 8_000

/** Twelve seconds of a slow chord as a plain recording. */
function melody() {
  const sound = Buffer.alloc(SAMPLES * 12)
  // Each half second picks the next note and restarts its fading, from full strength down to about
  // 0.22. At 1.25 seconds that is note 2, 329.6 Hz. Samples of 8 bits are unsigned with silence at
  // 128, and 128 ± 44 stays well within a byte.
  for (const index of sound.keys()) {
    const seconds = index / SAMPLES
    const note = NOTES[Math.floor(seconds * 2) % NOTES.length]!
    const fading = Math.exp(-3 * (seconds % 0.5))
    sound[index] = 128 + 44 * fading * Math.sin(2 * Math.PI * note * seconds)
  }
  // The 44 bytes of a WAV header, with its numbers in little-endian order.
  const head = Buffer.alloc(44)
  head.write('RIFF')
  // The size of all that follows these first 8 bytes: 36 + 96,000 = 96,036.
  head.writeUInt32LE(36 + sound.length, 4)
  head.write('WAVEfmt ', 8)
  head.writeUInt32LE(16, 16)
  // Format 1 is plain PCM, and the next field says one channel.
  head.writeUInt16LE(1, 20)
  head.writeUInt16LE(1, 22)
  head.writeUInt32LE(SAMPLES, 24)
  // Bytes per second equal samples per second only because a sample is one byte on one channel.
  // Another sample size or a second channel would change this field and the two after it.
  head.writeUInt32LE(SAMPLES, 28)
  head.writeUInt16LE(1, 32)
  head.writeUInt16LE(8, 34)
  head.write('data', 36)
  head.writeUInt32LE(sound.length, 40)
  return Buffer.concat([head, sound])
}

/**
 * Keeps the promise, so the clips are drawn once and callers that overlap wait for the same work.
 */
let made: Promise<{ title: string; bytes: Buffer }[]> | undefined

export function harbourMedia() {
  // The films are named by their place in the list, so a change of order here must be made in the
  // titles as well.
  made ??= Promise.all([film([arriving]), film([mooring]), film([evening])]).then(
    ([first, second, third]) => [
      { title: 'Sail at dawn.webm', bytes: first },
      { title: 'Berths fill up.webm', bytes: second },
      { title: 'Lights on the pier.webm', bytes: third },
      { title: 'Slow chord.wav', bytes: melody() },
    ],
  )
  return made
}

/** What is drawn, from which side, and the take's name. */
type Take = [Drawing, number, string]
/**
 * The number is the left edge of the upright window and has to stay between 0 and 437.5.
 */
const UPRIGHT_TAKES: Record<'dawn' | 'berths', [Take, Take]> = {
  dawn: [
    [arriving, 50, 'Boat at dawn, upright.webm'],
    [evening, 330, 'Pier at night, upright.webm'],
  ],
  berths: [
    [mooring, 90, 'Guest berths, upright.webm'],
    [arriving, 60, 'Coming in, upright.webm'],
  ],
}

/** Two takes for a telephone held upright, and the cut of them with these captions. */
export async function uprightFilm(kind: 'dawn' | 'berths', captions: string[]) {
  const takes = UPRIGHT_TAKES[kind]
  // The takes are drawn without words and the cut again with them, in the same order as
  // `captions`; a missing caption leaves out the band too. Captions go into the SVG as they are,
  // so they must not contain `&` or `<`. Nothing is kept: each call draws 160 pictures.
  return {
    takes: await Promise.all(
      takes.map(async ([draw, left, title]) => ({
        title,
        bytes: await film([upright(draw, left)], UPRIGHT),
      })),
    ),
    cut: await film(
      takes.map(([draw, left], index) => upright(draw, left, captions[index])),
      UPRIGHT,
    ),
  }
}

/**
 * Kept like `made`, but apart from it, as these films are drawn upright.
 */
let answers: Promise<Buffer[]> | undefined

/** The three films of a series, upright as its productions are. */
export function seriesFilms() {
  const takes: [Drawing, number][] = [
    [arriving, 60],
    [mooring, 90],
    [evening, 330],
  ]
  // Makes three separate films of 4 seconds without captions, returned in the order of `takes`.
  answers ??= Promise.all(takes.map(([draw, left]) => film([upright(draw, left)], UPRIGHT)))
  return answers
}
