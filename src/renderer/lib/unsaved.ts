// Texts of documents that the founder typed and didn't save. They outlive the screen, a switch of workspace and a newer
// version of the document, but neither the window nor the sign-out.
import { useSyncExternalStore } from 'react'

let texts: ReadonlyMap<string, unknown> = new Map()
const listeners = new Set<() => void>()

function change(edit: (next: Map<string, unknown>) => void) {
  const next = new Map(texts)
  edit(next)
  texts = next
  for (const listener of listeners) listener()
}

const subscribe = (listener: () => void) => {
  listeners.add(listener)
  return () => listeners.delete(listener)
}

/** They belong to one account: whoever signs in next must not find them. */
export const forgetUnsaved = () => change(next => next.clear())

/** The unsaved texts of one kind of document. */
export function unsavedTexts<Text>(kind: string) {
  const startOf = (workspaceSlug: string) => `${kind} ${workspaceSlug} `
  return {
    keep: (workspaceSlug: string, id: string, text: Text) =>
      change(next => next.set(startOf(workspaceSlug) + id, text)),
    drop: (workspaceSlug: string, id: string) => change(next => next.delete(startOf(workspaceSlug) + id)),
    useAll(workspaceSlug: string): ReadonlyMap<string, Text> {
      const all = useSyncExternalStore(subscribe, () => texts)
      const start = startOf(workspaceSlug)
      return new Map(
        [...all].flatMap(([key, text]) =>
          key.startsWith(start) ? [[key.slice(start.length), text as Text]] : [],
        ),
      )
    },
  }
}
