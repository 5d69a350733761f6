// Which page of a project is selected. A page may be chosen before the studio lists it, and a chosen page may go.
import type { WorkspacePageEntry } from '@shared/studio/project.ts'
import { emptyPageId, isEmptyPageId, pageIdFromEmptyPageId } from '@shared/studio/screen.ts'
import { isDarkMember } from './project-view.ts'

export interface PageChoice {
  pageId: string
  /** What stays selected until the chosen page is listed; absent once it was. */
  before?: string | null
}

export const listedPage = (pages: readonly WorkspacePageEntry[], id: string | null | undefined) =>
  id
    ? (pages.find(entry => entry.id === id) ??
      // A blank page that has received its screens goes on as the first of them.
      (isEmptyPageId(id)
        ? pages.find(entry => entry.page?.id === pageIdFromEmptyPageId(id) && !isDarkMember(entry))
        : undefined))
    : undefined

/** The choice as the list now stands; null only without any page. A named page outlives the screen that was chosen. */
export function keepChoice(
  choice: PageChoice | undefined,
  pages: readonly WorkspacePageEntry[],
  saved: string | undefined,
  named?: string,
): PageChoice | null {
  const found = listedPage(pages, choice?.pageId)
  if (found) return found.id === choice?.pageId && !('before' in choice) ? choice : { pageId: found.id }
  if (choice && 'before' in choice) return choice
  const next = listedPage(pages, named && emptyPageId(named)) ?? listedPage(pages, saved) ?? pages[0]
  return next ? { pageId: next.id } : null
}

export const selectedEntry = (choice: PageChoice | null, pages: readonly WorkspacePageEntry[]) =>
  listedPage(pages, choice?.pageId) ?? listedPage(pages, choice?.before) ?? null
