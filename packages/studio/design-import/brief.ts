// What a design author reads first in an imported project: its finished pages are the design system.
import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { listExportPages } from './export-folder.ts'
import { FONTS_FILE } from './web-fonts.ts'

const DESCRIPTION = 'A project imported from Claude Design; the files in its workspace are its design system.'

const OVERVIEW = `This project was imported from Claude Design. Its finished pages carry the whole design language.
New screens take their layout, type, colour and tone from those pages and from nowhere else.`

const RULES = [
  'Write each new screen as a file of its own under `screens/`. Leave the imported pages at the top level untouched unless the instruction asks for a change to them.',
  'Keep a requested named page or flow together in `pages.json`.',
  'Change an existing screen in its own file. Never write a near copy whose name only adds or drops Screen, Page or View.',
  'Match the imported language exactly: its spacing, type scale, colours, corners, icons and wording.',
  'A generated screen is the viewport itself: no device card, no backdrop, no outer shell, no browser frame and no second canvas.',
  'Before writing anything, render two or three finished pages with the preview tool and study the screenshots.',
  'Style with concrete values of the imported language. Custom properties of the host do not exist when the screen is rendered.',
  'When a draft screen contradicts the imported language, replace its styling instead of building on it.',
  'This `DESIGN.md` is the design authority and the imported pages are its ground truth. Change it only when the instruction asks.',
]

/**
 * Builds front matter with name and colours, followed by the text for the author. The inventory
 * and the export's own rules are looked up on disk, so the imported files have to be in the
 * workspace before this is called.
 */
export function importedDesignBrief({
  workspaceRoot,
  setName,
  colors = {},
}: {
  workspaceRoot: string
  setName: string
  /** Values by name. */
  colors?: ReadonlyMap<string, string> | Readonly<Record<string, string>>
}): string {
  const has = (path: string) => existsSync(join(workspaceRoot, path))
  const pages = listExportPages(workspaceRoot)
  // An entry is a line or false, and the filter removes the false ones, so the brief does not
  // point to files that the project lacks.
  const inventory = [
    pages.length > 0 && `- Finished pages, to read first: ${pages.join(', ')}`,
    has('styles.css') && '- `styles.css`: the stylesheet that the pages share',
    has('_imported/src') &&
      '- `_imported/src/`: the exported JSX sources, the best reference for the language',
    has(FONTS_FILE) && `- \`${FONTS_FILE}\`: the embedded fonts; new pages link it`,
  ].filter(line => line !== false)
  // Name and description are written as JSON strings, which YAML reads as quoted text. A colon, a
  // quote or a line break in the set's name therefore cannot break the front matter.
  return `${[
    '---',
    `name: ${JSON.stringify(setName)}`,
    `description: ${JSON.stringify(DESCRIPTION)}`,
    ...colorLines(colors instanceof Map ? [...colors] : Object.entries(colors)),
    '---',
    '',
    '## Overview',
    '',
    OVERVIEW,
    '',
    ...inventory,
    '',
    'Rules for new work:',
    ...RULES.map(rule => `- ${rule}`),
    ...(has('CLAUDE.md') ? ['', "## Do's and Don'ts", '', exportedRules(workspaceRoot)] : []),
  ].join('\n')}\n`
}

/**
 * Takes pairs in their given order and returns lines ready to be spread into the front matter.
 */
function colorLines(colors: [name: string, value: string][]): string[] {
  const keys = new Set<string>()
  // Colours of three or six hex digits stay. Values such as #ffffff80, rgb(0,0,0) or a reference
  // to another property are left out.
  const lines = colors
    .filter(([, value]) => /^#(?:[0-9a-f]{3}|[0-9a-f]{6})$/i.test(value))
    .map(([name, value]) => {
      // The name --accent (dark) becomes --accent-dark- and then accent-dark. A name that has
      // nothing left is called color. The lookbehind lets the trailing match start only at the
      // head of a run of hyphens, so a long run is not tried again from each of its places.
      let key = name.replace(/[^\w-]+/g, '-').replace(/^-+|(?<!-)-+$/g, '') || 'color'
      // Different names can end in one key, and a repeated key would make the mapping ambiguous.
      // Both "a b" and "a/b" give a-b, so the second becomes a-b-2 and a third a-b-2-2.
      while (keys.has(key)) key += '-2'
      keys.add(key)
      return `  ${key}: ${JSON.stringify(value)}`
    })
  // Without any usable colour the heading goes too, as a bare `colors:` would be read as null.
  return lines.length ? ['colors:', ...lines] : []
}

/** The export's own rules, one level below the brief's headings. */
const exportedRules = (workspaceRoot: string): string =>
  readFileSync(join(workspaceRoot, 'CLAUDE.md'), 'utf8')
    .replace(/^##(?=\s)/gm, '###')
    .trim()
