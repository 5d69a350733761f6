// The sources of the sample's designs, from which the studio draws what `design-pictures.ts` shows.
import { createHash } from 'node:crypto'

/**
 * The measures agree with those in `design-pictures.ts`: 48 of padding and 102 of header put the
 * first card at 150, and cards are 188 high with gaps of 20. Change them in both places.
 */
const STYLE = `:root { --ground: #f7f4ee; --card: #ffffff; --ink: #23303d; --quiet: #5f6c78 }
[data-theme='dark'] { --ground: #10181f; --card: #1b2731; --ink: #f0ece4; --quiet: #93a0ab }
main { box-sizing: border-box; min-height: 100vh; padding: 48px; background: var(--ground); color: var(--ink); font-family: Inter, system-ui, sans-serif }
header { display: flex; align-items: baseline; justify-content: space-between; height: 102px }
h1 { margin: 0; font-size: 44px }
header p, .berth p { margin: 0; color: var(--quiet); font-size: 24px }
.board { display: grid; gap: 20px }
.berth { display: grid; align-content: center; gap: 12px; box-sizing: border-box; height: 188px; padding: 0 28px; border-left: 6px solid; border-radius: 14px; background: var(--card) }
.berth strong { color: var(--ink); font-size: 56px; line-height: 1 }
`

/**
 * This is source text and not code that runs here, so its inner backticks and `${` are escaped;
 * otherwise they would end the string or be filled in at once. Each number in `states` picks an
 * entry of `STATES`, so only 0, 1 and 2 work. Berths are numbered from 11.
 */
const BOARD = `import './board.css'

const STATES = [
  { words: 'in', color: '#3f8f63' },
  { words: 'expected 21:40', color: '#d98e32' },
  { words: 'still out', color: '#c4483c' },
]

/** The berths of the harbour on a stormy evening, readable from three metres. */
export function Berths({ title, columns, states }: { title: string; columns: number; states: number[] }) {
  return (
    <main>
      <header>
        <h1>{title}</h1>
        <p>Wind 9 Bft, west</p>
      </header>
      <div className="board" style={{ gridTemplateColumns: \`repeat(\${columns}, 1fr)\` }}>
        {states.map((state, index) => (
          <article key={index} className="berth" style={{ borderColor: STATES[state].color }}>
            <strong>{index + 11}</strong>
            <p>{STATES[state].words}</p>
          </article>
        ))}
      </div>
    </main>
  )
}
`

/**
 * Writes the source of one screen, such as `columns={4} states={[2, 0]}`. The title goes between
 * double quotes as it is, so it must not contain one.
 */
const screen = (title: string, columns: number, states: number[]) => `import { Berths } from '../lib/Berths'

export default function Screen() {
  return <Berths title="${title}" columns={${columns}} states={[${states.join(', ')}]} />
}
`

/**
 * Each path must be a key of `FILES`, and the viewport has the size of the frames in
 * `design-pictures.ts`.
 */
const pages = [
  {
    id: 'storm-evening',
    name: 'Storm evening',
    screens: ['screens/Board.tsx', 'screens/Late.tsx', 'screens/Berth.tsx'],
    viewport: { platform: 'web', width: 1280, height: 800 },
  },
]

/**
 * Keys are paths inside the bundle, which is why the screens import from `../lib/Berths`. The
 * length of each list sets the rows: twelve states in four columns make three, and so do six in
 * two.
 */
const FILES: Record<string, string> = {
  'lib/Berths.tsx': BOARD,
  'lib/board.css': STYLE,
  'pages.json': `${JSON.stringify({ pages }, null, 2)}\n`,
  'screens/Berth.tsx': screen('One berth', 2, [1, 0, 0, 0, 0, 0]),
  'screens/Board.tsx': screen('Board', 4, [2, 0, 0, 1, 0, 0, 0, 2, 0, 1, 0, 0]),
  'screens/Late.tsx': screen('Boats still out', 4, [2, 2, 1, 1, 1, 2, 1, 1]),
}

export function designSource() {
  // Each text is turned into bytes once, so hash, length and bundle describe the same content. The
  // length counts UTF-8 bytes, not characters.
  const files = Object.entries(FILES).map(([path, text]) => [path, Buffer.from(text)] as const)
  return {
    files: Object.fromEntries(
      files.map(([path, bytes]) => [
        path,
        { sha256: createHash('sha256').update(bytes).digest('hex'), bytes: bytes.length },
      ]),
    ),
    sourceBundle: JSON.stringify(
      Object.fromEntries(files.map(([path, bytes]) => [path, bytes.toString('base64')])),
    ),
  }
}
