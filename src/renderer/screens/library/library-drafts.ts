// What the founder typed and didn't save yet. It outlives the screen, a switch of workspace and a newer version of the
// document, but not the window.
import type { LibraryDocumentWithContent } from '@quorvane/api-server'
import { useSyncExternalStore } from 'react'

export interface LibraryDraft {
  /** Absent for a document that was never saved. */
  id?: string
  title: string
  content: string
  section: LibraryDocumentWithContent['section']
  /** The revision that the text starts from. */
  expectedRevision?: string
}

let drafts: ReadonlyMap<string, LibraryDraft> = new Map()
let made = 0
const listeners = new Set<() => void>()

const keyOf = (workspaceSlug: string, id: string) => `${workspaceSlug}:${id}`

function change(edit: (next: Map<string, LibraryDraft>) => void) {
  const next = new Map(drafts)
  edit(next)
  drafts = next
  for (const listener of listeners) listener()
}

export const isNew = (id: string) => id.startsWith('new:')
export const newDocumentId = () => `new:${++made}`

export const keepDraft = (workspaceSlug: string, id: string, draft: LibraryDraft) =>
  change(next => next.set(keyOf(workspaceSlug, id), draft))

export const dropDraft = (workspaceSlug: string, id: string) =>
  change(next => next.delete(keyOf(workspaceSlug, id)))

export function useLibraryDrafts(workspaceSlug: string) {
  const all = useSyncExternalStore(
    listener => {
      listeners.add(listener)
      return () => listeners.delete(listener)
    },
    () => drafts,
  )
  const own = `${workspaceSlug}:`
  return {
    draftOf: (id: string) => all.get(keyOf(workspaceSlug, id)),
    /** New documents of this workspace. */
    fresh: [...all].flatMap(([key, draft]) =>
      key.startsWith(`${own}new:`) ? { id: key.slice(own.length), draft } : [],
    ),
  }
}

export const draftFrom = ({
  id,
  title,
  content,
  section,
  revision,
}: LibraryDocumentWithContent): LibraryDraft => ({
  id,
  title,
  content,
  section,
  expectedRevision: revision,
})
