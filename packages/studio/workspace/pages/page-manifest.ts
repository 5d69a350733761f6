/*
 * Reads and validates the page manifest of a working tree, and makes ids for new pages.
 * readWorkspacePages checks the file itself and hands its text to parseWorkspacePages, which also
 * accepts text from elsewhere. Pages are parsed in order with two sets shared between them, so an
 * id or a screen source can occur once in the whole manifest. Any fault throws, so a caller gets
 * all the pages or none. Sources are checked by the form of their path, not on disk.
 */
import { lstatSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { parseDevicePresentation } from '@shared/studio/device-presentation.ts'
import type { WorkspacePage } from '@shared/studio/page.ts'
import { parseStudioBoard } from '@shared/studio/parse-board.ts'
import { isRecord } from '@shared/studio/record.ts'
import { parseScreenViewport } from '@shared/studio/viewport.ts'

/** Host-owned, at the root of a working tree; the design author and the page operations write it. */
export const PAGES_FILE = 'pages.json'

const MAX_BYTES = 256 * 1024
const PAGE_ID = /^[a-z0-9][a-z0-9-]*$/
/**
 * Allows a file at the root or directly in `screens/`. `screens/parts/A.tsx` fails because no
 * further slash may follow the folder.
 */
const SCREEN_SOURCE = /^(?:screens\/)?[^/\\]+\.(?:tsx|jsx|html?)$/i

export function readWorkspacePages(workspaceRoot: string): WorkspacePage[] {
  const path = join(workspaceRoot, PAGES_FILE)
  // lstat doesn't follow links, so a symbolic link is refused below as not regular. A tree without
  // the file simply has no pages.
  const entry = lstatSync(path, { throwIfNoEntry: false })
  if (!entry) return []
  if (!entry.isFile() || entry.size > MAX_BYTES)
    throw new Error('pages.json must be a regular file smaller than 256 KiB')
  return parseWorkspacePages(readFileSync(path, 'utf8'))
}

/** The first fault is reported; members that it doesn't know are kept. */
export function parseWorkspacePages(text: string): WorkspacePage[] {
  const manifest: unknown = JSON.parse(text)
  if (!isRecord(manifest) || !Array.isArray(manifest.pages))
    throw new Error('pages.json must contain a pages array')
  const ids = new Set<string>()
  const sources = new Set<string>()
  return manifest.pages.map(page => parsePage(page, ids, sources))
}

function parsePage(page: unknown, ids: Set<string>, sources: Set<string>): WorkspacePage {
  if (
    !isRecord(page) ||
    typeof page.id !== 'string' ||
    !PAGE_ID.test(page.id) ||
    ids.has(page.id) ||
    typeof page.name !== 'string' ||
    !page.name.trim() ||
    !Array.isArray(page.screens)
  )
    throw new Error('Each page needs a unique stable id, a name, and a screens list')
  ids.add(page.id)
  // A source listed twice fails within one page as well as across two, since the set outlives this
  // call.
  const screens = page.screens.map((source: unknown) => {
    if (typeof source !== 'string' || !SCREEN_SOURCE.test(source) || sources.has(source))
      throw new Error('Each page screen must be a unique existing screen source path')
    sources.add(source)
    return source
  })
  // Read in this order, which decides the fault that is reported.
  const given = <T>(key: string, parse: (value: unknown) => T) =>
    Object.hasOwn(page, key) ? { [key]: parse(page[key]) } : {}
  // The raw page is spread first, so that parsed values replace raw ones and unknown members
  // survive. `given` leaves an absent key absent, but a key that is present with null still goes
  // to its parser.
  return {
    ...page,
    id: page.id,
    name: page.name,
    screens,
    ...given('viewport', parseScreenViewport),
    ...given('viewports', value => parseBySource(value, screens, VIEWPORT_FAULTS, parseScreenViewport)),
    ...given('board', value => parseStudioBoard(value, screens)),
    ...given('device', parseDevicePresentation),
    ...given('devices', value => parseBySource(value, screens, DEVICE_FAULTS, parseDevicePresentation)),
  }
}

const VIEWPORT_FAULTS = {
  shape: 'Page viewports must map screen sources to viewport settings',
  outside: 'Viewport settings reference a screen outside this page',
}
const DEVICE_FAULTS = {
  shape: 'Page devices must map screen sources to device settings',
  outside: 'Device settings reference a screen outside this page',
}

function parseBySource<T>(
  value: unknown,
  screens: readonly string[],
  faults: { shape: string; outside: string },
  parse: (value: unknown) => T,
): Record<string, T> {
  // The source is checked before its settings are parsed, so a foreign screen is reported even if
  // its settings are malformed too. Screens of the page may be left out of the map.
  if (!isRecord(value)) throw new Error(faults.shape)
  return Object.fromEntries(
    Object.entries(value).map(([source, settings]) => {
      if (!screens.includes(source)) throw new Error(faults.outside)
      return [source, parse(settings)]
    }),
  )
}

/** A page id made from a requested page name. */
export function uniquePageId(name: string, existingIds: Iterable<string>): string {
  const taken = new Set(existingIds)
  // Each run of other characters has become one hyphen, so trimming one at either end is enough to
  // meet PAGE_ID. A name with nothing usable falls back to `page`.
  const base =
    name
      .toLowerCase()
      .replace(/[^a-z0-9]+/g, '-')
      .replace(/^-|-$/g, '') || 'page'
  let id = base
  // Numbering starts at 2: with `checkout` and `checkout-2` taken, the result is `checkout-3`.
  for (let number = 2; taken.has(id); number++) id = `${base}-${number}`
  return id
}
