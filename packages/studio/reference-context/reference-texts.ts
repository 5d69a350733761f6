// The two texts that tell an author what the frozen material is and how to use it. A later turn finds its place in the
// index by the headings and by the packet line.
import type { InitiativeContextPacket } from './initiative-packet.ts'

/**
 * `refresh` looks for the workspace's words between blank lines, so this separator is part of how
 * it finds them.
 */
const joined = (parts: readonly string[]) => parts.join('\n\n')

/**
 * A packet that names no origin counts as having production source.
 */
const isGreenfield = (packet: InitiativeContextPacket) => packet.sourceOrigin === 'greenfield'

export const designAuthority = (packet: InitiativeContextPacket, notes: readonly string[]): string =>
  joined([
    '# Product design authority',
    isGreenfield(packet)
      ? 'Follow the brief and the company’s design guidance. There is no production source to reproduce. Document each new design choice, so that a person can review it.'
      : 'Read the supplied production theme and component source in `references/repositories` first; where there is none, read the product’s code with the repository tools. Current production source takes precedence over an older imported export. Keep its semantic tokens, light and dark pairs, typography, spacing, geometry and real component states: a matching palette alone is not enough.',
    isGreenfield(packet)
      ? 'Use supplied components and assets where they apply. Bring in no branding of the host application, and keep the new product coherent with the direction that was asked for.'
      : 'Reuse existing components and assets. Where you adapt React Native to the React DOM preview, document the mapping and keep the visible behaviour. Bring in no branding of the host application, and invent no redesign.',
    ...notes,
  ])

/**
 * `workspaceContextIn` matches this sentence word for word, so the two must change together. An
 * update leaves the line alone and names the newer packet under a heading of its own.
 */
const packetLine = (missionId: string, packetHash: string) =>
  `Initiative ${missionId}; frozen packet ${packetHash}.`

/**
 * The search for the end of the workspace's words uses the part before the dash, and the whole of
 * the heading below.
 */
const GREENFIELD = '## Greenfield scope — no existing production files'
const SUPPLIED = '## Supplied production files'

/**
 * The words must stay between the packet line and the scope heading, because those two mark where
 * they begin and end.
 */
export const referenceIndex = (packet: InitiativeContextPacket, notes: readonly string[]): string =>
  joined([
    '# Frozen Initiative design context',
    packetLine(packet.missionId, packet.packetHash),
    packet.workspaceContext,
    isGreenfield(packet) ? GREENFIELD : SUPPLIED,
    ...packet.files.map(file => `- references/${file.path}`),
    '## Visual references',
    ...notes,
    `${isGreenfield(packet) ? 'Start from the brief and from any visual references above.' : 'Read the files and images above that matter here before you write anything.'} All references are immutable. Write separately reviewable \`screens/*.tsx\` entries over shared components, for the states that were asked for and for light and dark. Render each, walk through the main flow, and review your work against the references. A person approves it before anything is built.`,
  ])

/** The index without its lines for files that are frozen no longer. */
export function withoutFiles(index: string, paths: readonly string[]): string {
  // Whole lines are compared, so removing `a.css` leaves `a.css.map` in the list.
  const gone = new Set(paths.map(path => `- ${path}`))
  // The line breaks before an entry go with it and leave no gap. A file that several revisions
  // list loses each of its lines.
  return index.replace(/\n+(- references\/.*)/g, (whole, line) => (gone.has(line) ? '' : whole))
}

const MOST_NAMED = 40

/** Nothing where nothing is left out. */
export function leftOutNote(why: string, paths: readonly string[]): string[] {
  if (!paths.length) return []
  // Of 43 paths the first 40 are named, followed by “and 3 more”.
  const named = paths.slice(0, MOST_NAMED).map(path => `\`${path}\``)
  const more = paths.length > MOST_NAMED ? ` and ${paths.length - MOST_NAMED} more` : ''
  return [`These files are left out, ${why}: ${named.join(', ')}${more}. Design without them.`]
}

/** What the index says of the workspace: the text between its packet line and the next heading of its own. */
export function workspaceContextIn(index: string): string | undefined {
  // The mission's letters may be of either case, as the packet's schema allows.
  const line = /^Initiative [0-9a-f-]{36}; frozen packet [0-9a-f]{64}\.$/im.exec(index)
  if (!line) return undefined
  const rest = index.slice(line.index + line[0].length)
  // The line break in front keeps a heading quoted in mid-sentence from ending the words.
  const ends = ['## Greenfield scope', SUPPLIED].map(heading => rest.indexOf(`\n${heading}`))
  // A heading that is absent gives -1 and is dropped. With neither present, `Math.min()` of
  // nothing is `Infinity`, and the result is undefined instead of a wrong cut.
  const end = Math.min(...ends.filter(at => at >= 0))
  return Number.isFinite(end) ? rest.slice(0, end).trim() : undefined
}
