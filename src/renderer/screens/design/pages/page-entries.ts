// The page list as its menu shows it: one entry for each named page, single screen or light and dark pair.
import type { WorkspacePageEntry } from '@shared/studio/project.ts'
import { emptyPageId } from '@shared/studio/screen.ts'
import type { ColorMode } from '../../../lib/color-mode.ts'
import { isDarkMember } from '../project-view.ts'

type Pages = readonly WorkspacePageEntry[]

const keyOf = ({ id, page }: WorkspacePageEntry) => (page ? emptyPageId(page.id) : id)

export function studioPageEntries(pages: Pages): WorkspacePageEntry[] {
  const entries = new Map<string, WorkspacePageEntry>()
  for (const entry of pages)
    if (!isDarkMember(entry) && !entries.has(keyOf(entry))) entries.set(keyOf(entry), entry)
  return [...entries.values()]
}

export interface MenuEntry {
  id: string
  name: string
  /** What choosing or deleting it acts on, in the mode that is shown. */
  memberId: string
  /** Of a pair, one rendering is deleted at a time. */
  variant: ColorMode | null
  /** Of a named page. */
  screens: number | null
  updatedAt: string | null
  isCurrent: boolean
  isNamed: boolean
}

const timeOf = ({ updatedAt }: MenuEntry) => Date.parse(updatedAt ?? '') || 0

export function pageMenu(pages: Pages, selected: WorkspacePageEntry | null): MenuEntry[] {
  const mode = selected && isDarkMember(selected) ? 'dark' : 'light'
  const currentKey =
    selected && (selected.page ? keyOf(selected) : (selected.colorModes?.light ?? selected.id))
  return studioPageEntries(pages)
    .map((entry): MenuEntry => {
      const { id, page, colorModes, updatedAt = null } = entry
      const pair = page ? undefined : colorModes
      return {
        id,
        name: page?.name ?? entry.name,
        memberId: pair?.[mode] ?? id,
        variant: pair ? mode : null,
        screens: page ? countScreens(pages, page.id) : null,
        updatedAt,
        isCurrent: keyOf(entry) === currentKey,
        isNamed: page !== undefined,
      }
    })
    .sort((a, b) => timeOf(b) - timeOf(a))
}

const countScreens = (pages: Pages, pageId: string) =>
  pages.filter(
    entry => entry.page?.id === pageId && entry.projectionKind !== 'empty-page' && !isDarkMember(entry),
  ).length
