// Texts of documents that the founder typed and didn't save. They outlive the screen, a switch of workspace and a newer
// version of the document, a reload too, but not the sign-out.
import { useSyncExternalStore } from 'react'
import { readStored, writeStored } from './stored.ts'

/** Takes a new name when a kind of text changes its shape. */
const KEPT = 'qv-unsaved:v1'

/** Whose texts these are; none are kept for nobody. */
let owner: string | null = null
let texts: ReadonlyMap<string, unknown> = new Map()
const listeners = new Set<() => void>()

function change(edit: (next: Map<string, unknown>) => void) {
  const next = new Map(texts)
  edit(next)
  texts = next
  if (owner !== null)
    writeStored(KEPT, next.size > 0 ? JSON.stringify({ owner, texts: [...next] }) : null, 'window')
  for (const listener of listeners) listener()
}

const subscribe = (listener: () => void) => {
  listeners.add(listener)
  return () => listeners.delete(listener)
}

export function forgetUnsaved() {
  change(next => next.clear())
  owner = null
}

function keptOf(account: string): [string, unknown][] {
  try {
    const kept = JSON.parse(readStored(KEPT, 'window') ?? 'null')
    return kept?.owner === account ? kept.texts : []
  } catch {
    return []
  }
}

/** They belong to one account: whoever signs in next must not find them. Null once nobody is signed in. */
export function openUnsaved(account: string | null) {
  if (owner !== null) forgetUnsaved()
  if (account === null) return
  const kept = new Map(keptOf(account))
  owner = account
  change(next => {
    for (const [key, text] of kept) next.set(key, text)
  })
}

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
