// Screens as the studio would render them, drawn for the sample: a board of berths by night and by day.

const PAPER = {
  light: ['#f7f4ee', '#ffffff', '#23303d', '#8b97a3'],
  dark: ['#10181f', '#1b2731', '#f0ece4', '#7f8c98'],
}
/**
 * Picked by number in `drawing`: 0 is the usual colour, 1 and 2 are the exceptions.
 */
const STATES = ['#3f8f63', '#d98e32', '#c4483c']

/**
 * `id` ties a picture to its screen through `screenId`, and `sourcePath` is a key in the files of
 * `design-source.ts`.
 */
interface Frame {
  id: string
  name: string
  sourcePath: string
  width: number
  height: number
}

const FRAMES: Frame[] = [
  { id: 'screen-board', name: 'Board', sourcePath: 'screens/Board.tsx', width: 1280, height: 800 },
  { id: 'screen-late', name: 'Boats still out', sourcePath: 'screens/Late.tsx', width: 1280, height: 800 },
  { id: 'screen-berth', name: 'One berth', sourcePath: 'screens/Berth.tsx', width: 1280, height: 800 },
]

/**
 * `turn` is the frame's place in `FRAMES`. The third frame gets two columns and six cards, the
 * others four columns and twelve.
 */
function drawing({ name, width, height }: Frame, mode: keyof typeof PAPER, turn: number): Buffer {
  // Read by position, so both modes in `PAPER` must list their colours in this order.
  const [ground, card, ink, quiet] = PAPER[mode]
  const columns = turn === 2 ? 2 : 4
  // Takes off a margin of 48 on each side and the gaps of 20: (1280 - 96 - 60) / 4 = 281 for four
  // columns, 582 for two.
  const cell = (width - 96 - (columns - 1) * 20) / columns
  const cards = Array.from({ length: columns * 3 }, (_, index) => {
    const x = 48 + (index % columns) * (cell + 20)
    const y = 150 + Math.floor(index / columns) * 208
    // The test for 2 comes first, so a card that meets both conditions gets 2. On the first frame
    // cards 0 and 7 get it, and 3, 6 and 9 get 1.
    const state = STATES[(index * (turn + 2)) % 7 === 0 ? 2 : (index + turn) % 3 === 0 ? 1 : 0]
    return `<rect x="${x}" y="${y}" width="${cell}" height="188" rx="14" fill="${card}"/>
      <rect x="${x}" y="${y + 24}" width="6" height="140" rx="3" fill="${state}"/>
      <text x="${x + 28}" y="${y + 82}" font-size="56" font-weight="700" fill="${ink}">${index + 11}</text>
      <text x="${x + 28}" y="${y + 130}" font-size="24" fill="${quiet}">${['in', 'expected 21:40', 'free'][index % 3]}</text>`
  })
  return Buffer.from(`<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}" font-family="Inter, sans-serif">
    <rect width="100%" height="100%" fill="${ground}"/>
    <text x="48" y="92" font-size="44" font-weight="700" fill="${ink}">${name}</text>
    <text x="${width - 48}" y="92" font-size="26" text-anchor="end" fill="${quiet}">Wind 9 Bft, west</text>${cards.join('')}</svg>`)
}

const picturesIn = async (mode: keyof typeof PAPER) => {
  // Only the sample needs it, and a server starts faster without.
  const { default: sharp } = await import('sharp')
  // `Promise.all` keeps the order of `FRAMES`, whichever picture is finished first.
  return Promise.all(
    FRAMES.map(async (frame, turn) => ({
      screenId: frame.id,
      mimeType: 'image/webp',
      dataBase64: (
        await sharp(drawing(frame, mode, turn))
          .webp({ quality: 70 })
          .toBuffer()
      ).toString('base64'),
    })),
  )
}

/**
 * Holds the promise and not its result, so calls that overlap share one rendering.
 */
let drawn: Promise<Record<string, unknown>> | undefined

/**
 * Draws three frames in two modes on the first call only. Later callers receive the same object,
 * so none of them should change it.
 */
export function designPictures() {
  drawn ??= Promise.all([picturesIn('light'), picturesIn('dark')]).then(([screenshots, screenshotsDark]) => ({
    screens: FRAMES,
    screenshots,
    screenshotsDark,
  }))
  return drawn
}
