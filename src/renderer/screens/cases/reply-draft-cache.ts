// The founder's unsent answer to a customer: kept for each founder, workspace and case over a restart, followed by other
// windows, with the mark of a sending whose outcome nobody knows yet.
import { useCallback, useSyncExternalStore } from 'react'
import { recordOf } from '../../data/loose.ts'
import { authClient } from '../../lib/auth-client.ts'
import { useWorkspace } from '../../lib/workspace.tsx'

export interface PendingReply {
  actionId: string
  draftId: string | null
  /** The text must survive even a delivery: another window had written on. */
  preserveDraft?: true
}

export interface ReplyDraft {
  text: string
  /** The revision of the case that the text was written for. */
  revision: number
  seedId: string | null
  pending?: PendingReply
}

interface Entry {
  draft: ReplyDraft | null
  generation: string
  /** As storage last held it. */
  raw: string | null
  /** Storage refused it: this window alone knows it. */
  unpersisted: boolean
}

const PREFIX = 'qv-cx-reply-draft:v1:'
const replyDraftCache = new Map<string, Entry>()
const replyDraftListeners = new Map<string, Set<() => void>>()

export function validatedReplyDraft(value: unknown): ReplyDraft | null {
  const { text, revision, seedId, pending } = recordOf(value)
  if (typeof text !== 'string' || !Number.isSafeInteger(revision) || (revision as number) < 0) return null
  if (seedId !== null && typeof seedId !== 'string') return null
  const draft = { text, revision: revision as number, seedId }
  if (pending === undefined) return draft
  const { actionId, draftId, preserveDraft } = recordOf(pending)
  if (typeof actionId !== 'string' || !actionId) return null
  if (draftId !== null && typeof draftId !== 'string') return null
  if (preserveDraft !== undefined && typeof preserveDraft !== 'boolean') return null
  return { ...draft, pending: { actionId, draftId, ...(preserveDraft && { preserveDraft }) } }
}

function parse(raw: string | null): Pick<Entry, 'draft' | 'generation'> {
  let stored: Record<string, unknown> = {}
  try {
    stored = recordOf(JSON.parse(raw ?? 'null'))
  } catch {}
  const { version, generation, draft } = stored
  return {
    draft: version === 1 ? validatedReplyDraft(draft) : null,
    generation: typeof generation === 'string' && generation ? generation : crypto.randomUUID(),
  }
}

/** The same entry as long as nothing changed. */
export function readReplyDraft(key: string): Entry {
  const known = replyDraftCache.get(key)
  if (known?.unpersisted) return known
  let raw: string | null = null
  try {
    raw = window.localStorage.getItem(key)
  } catch {
    if (known) return known
  }
  if (known?.raw === raw) return known
  const entry = { ...parse(raw), raw, unpersisted: false }
  replyDraftCache.set(key, entry)
  return entry
}

/**
 * Null takes the draft away. With a generation, only what was last written by the caller is replaced; the mark of a
 * sending is never lost, but joins the text that another window wrote meanwhile.
 */
export function writeReplyDraft(
  key: string,
  value: ReplyDraft | null,
  expectedGeneration?: string,
): string | undefined {
  let draft = value && validatedReplyDraft(value)
  if (value && !draft) return
  const current = readReplyDraft(key)
  if (expectedGeneration !== undefined && expectedGeneration !== current.generation) {
    if (!draft?.pending) return
    const { text, revision, seedId } = current.draft ?? { text: '', revision: draft.revision, seedId: null }
    draft = { text, revision, seedId, pending: { ...draft.pending, preserveDraft: true } }
  }
  const generation = crypto.randomUUID()
  const entry: Entry = { draft, generation, raw: current.raw, unpersisted: true }
  replyDraftCache.set(key, entry)
  const raw = draft && JSON.stringify({ version: 1, generation, draft })
  try {
    if (raw === null) window.localStorage.removeItem(key)
    else window.localStorage.setItem(key, raw)
    Object.assign(entry, { raw, unpersisted: false })
  } catch {}
  for (const listener of replyDraftListeners.get(key) ?? []) listener()
  return generation
}

function subscribe(key: string, listener: () => void) {
  const listeners = replyDraftListeners.get(key) ?? new Set()
  replyDraftListeners.set(key, listeners.add(listener))
  const onStorage = (event: StorageEvent) => {
    if (event.key === key || event.key === null) listener()
  }
  window.addEventListener('storage', onStorage)
  return () => {
    window.removeEventListener('storage', onStorage)
    listeners.delete(listener)
    if (!listeners.size) replyDraftListeners.delete(key)
  }
}

export function useCxReplyDraftCache(caseId: string | null) {
  const userId = authClient.useSession().data?.user.id
  const workspaceId = useWorkspace()?.workspaceId
  const key = userId && workspaceId && caseId ? PREFIX + JSON.stringify([userId, workspaceId, caseId]) : null
  const cachedDraft = useSyncExternalStore(
    useCallback(listener => (key ? subscribe(key, listener) : () => {}), [key]),
    () => (key ? readReplyDraft(key).draft : null),
  )
  const cacheDraft = useCallback(
    (value: ReplyDraft | null, expectedGeneration?: string) =>
      key ? writeReplyDraft(key, value, expectedGeneration) : undefined,
    [key],
  )
  return { scopeKey: key ?? `unresolved:${caseId ?? 'none'}`, cachedDraft, cacheDraft }
}
export type ReplyDraftCache = ReturnType<typeof useCxReplyDraftCache>
