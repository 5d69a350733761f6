import { posix } from 'node:path'
import type { WorkspaceScreen } from '@shared/studio/screen.ts'
import { sha256 } from '../files/hashed.ts'
import type { WorkspaceSet } from '../store/records.ts'

const fileStem = (path: string) => posix.parse(path).name

/** Compatibility decomposition splits accents off, which then count as separators. */
export const slug = (text: string): string =>
  text
    .normalize('NFKD')
    .replace(/[^A-Za-z0-9]+/g, '-')
    .replace(/^-|-$/g, '')
    .toLowerCase()

/** The kebab-case stem of a source's file name: OrderHistory.tsx gives order-history. */
export const idStem = (path: string): string =>
  slug(
    fileStem(path)
      .normalize('NFKD')
      .replace(/([a-z0-9])([A-Z])/g, '$1-$2'),
  ) || 'screen'

/** The display name of a new screen: order_history-final.tsx gives Order history final. */
export function humanName(path: string): string {
  const words = fileStem(path)
    .replace(/([a-z0-9])([A-Z])/g, '$1 $2')
    .replace(/[-_]+/g, ' ')
    .replace(/\s+/g, ' ')
    .trim()
  const [first, ...rest] = words || 'Screen'
  return first!.toUpperCase() + rest.join('').toLowerCase()
}

/** Gives screens the names that the founder gave them in the project. */
export const withGivenNames = (
  screens: readonly WorkspaceScreen[],
  givenNames: WorkspaceSet['givenNames'] = {},
): WorkspaceScreen[] => screens.map(screen => ({ ...screen, name: givenNames[screen.id] ?? screen.name }))

/**
 * What is left of the given names: a screen that was deleted leaves its id to a new one of the same file name or, on a
 * canvas, of the same place, but not what the founder called it.
 */
export function lastingNames(
  { givenNames = {}, screens: before }: Pick<WorkspaceSet, 'givenNames' | 'screens'>,
  filesBefore: object,
  screens: readonly WorkspaceScreen[],
): Record<string, string> {
  const isNew = (id: string) => {
    const screen = before.some(screen => screen.id === id) ? undefined : screens.find(one => one.id === id)
    if (!screen) return false
    const { artboard, sourcePath } = screen
    // A canvas that couldn't be read for a while brings its artboards back.
    const hadOthers = before.some(one => one.artboard && one.sourcePath === sourcePath)
    return !Object.hasOwn(filesBefore, sourcePath) || (artboard !== undefined && hadOthers)
  }
  return Object.fromEntries(Object.entries(givenNames).filter(([id]) => !isNew(id)))
}

export const preferredScreenId = (sourcePath: string): string => `screen-${idStem(sourcePath)}`

/** The same files always get the same ids; the caller claims the answer. */
export function uniqueScreenId(
  preferredId: string,
  sourcePath: string,
  claimedIds: ReadonlySet<string>,
): string {
  if (!claimedIds.has(preferredId)) return preferredId
  for (let attempt = 0; attempt <= claimedIds.size; attempt++) {
    const seed = attempt === 0 ? sourcePath : `${sourcePath}\0${attempt}`
    const suffix = sha256(seed).slice(0, 8)
    const candidate = `${preferredId}-${suffix}`
    if (!claimedIds.has(candidate)) return candidate
  }
  throw new Error('Unable to allocate a unique workspace screen id')
}

const LIST = new Intl.ListFormat('en')
const MOST_NAMED = 3

/** In a sentence, where many names would say no more than their number. */
export function fewNames(names: readonly string[]): string {
  const more = names.length - MOST_NAMED
  return LIST.format(more > 1 ? [...names.slice(0, MOST_NAMED), `${more} more`] : names)
}
