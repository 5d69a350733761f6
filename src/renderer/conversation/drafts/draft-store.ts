// The unsent text of one conversation. Every composer of it in this window shares one store; other windows
// follow through storage events. Each write has a revision of its own, so that a send clears only what it sent.

const PREFIX = 'qv-composer-draft:v1:'

interface DraftRecord {
  version: 1
  revision: string
  text: string
}

export interface DraftSnapshot {
  key: string | null
  revision: string
  text: string
}

const recordOf = (text: string): DraftRecord => ({ version: 1, revision: crypto.randomUUID(), text })

function parseRecord(raw: string | null): DraftRecord | null {
  try {
    const value = JSON.parse(raw ?? 'null') as Partial<DraftRecord> | null
    if (value?.version !== 1 || typeof value.text !== 'string') return null
    return typeof value.revision === 'string' && value.revision ? (value as DraftRecord) : null
  } catch {
    return null
  }
}

export class DraftStore {
  record: DraftRecord
  readonly #listeners = new Set<() => void>()
  /** As storage last held it, by our own hand or another window's. */
  #raw: string | null = null
  /** A text that storage refused lives on here, and storage is not believed until it takes one again. */
  #unpersisted = false

  constructor(
    readonly key: string | null,
    initialText: string,
  ) {
    if (key) this.#raw = readRaw(key) ?? null
    this.record = parseRecord(this.#raw) ?? recordOf(initialText)
  }

  /** Takes over what another window wrote, and says whether there was anything. */
  reread(initialText = ''): boolean {
    if (!this.key || this.#unpersisted) return false
    const raw = readRaw(this.key)
    if (raw === undefined || raw === this.#raw) return false
    this.#raw = raw
    this.record = parseRecord(raw) ?? recordOf(initialText)
    return true
  }

  write(text: string) {
    this.record = recordOf(text)
    if (this.key) {
      const raw = JSON.stringify(this.record)
      this.#unpersisted = true
      try {
        window.localStorage.setItem(this.key, raw)
        this.#raw = raw
        this.#unpersisted = false
      } catch {}
    }
    this.tell()
  }

  tell() {
    for (const listener of this.#listeners) listener()
  }

  readonly subscribe = (listener: () => void) => {
    this.#listeners.add(listener)
    if (this.#listeners.size === 1) {
      window.addEventListener('storage', this.#storageChanged)
      // What another window wrote since this store last read was told to nobody.
      if (this.reread()) this.tell()
    }
    return () => {
      this.#listeners.delete(listener)
      if (this.#listeners.size === 0) window.removeEventListener('storage', this.#storageChanged)
    }
  }

  readonly #storageChanged = (event: StorageEvent) => {
    if (!this.key || (event.key !== null && event.key !== this.key)) return
    if (isLocal(event) && this.reread()) this.tell()
  }
}

/** Undefined when storage can't be read. */
function readRaw(key: string): string | null | undefined {
  try {
    return window.localStorage.getItem(key)
  } catch {
    return undefined
  }
}

function isLocal(event: StorageEvent): boolean {
  try {
    return event.storageArea === window.localStorage
  } catch {
    return false
  }
}

const stores = new Map<string, DraftStore>()
/** Which store each snapshot was taken of: a send may end when its composer shows another conversation. */
const taken = new WeakMap<DraftSnapshot, DraftStore>()

export type DraftScope = [workspaceId: string | null, surface: string, conversationId: string | null]

/** A scope with a part missing gets a store of its own, which nobody else sees and nothing keeps. */
export function openDraft(scope: DraftScope, initialText: string): DraftStore {
  const key = scope.every(Boolean) ? PREFIX + JSON.stringify(scope) : null
  const known = key && stores.get(key)
  if (known) {
    // Its other composers hear of it afterwards: this one may be opening while React draws.
    if (known.reread(initialText)) queueMicrotask(() => known.tell())
    return known
  }
  const store = new DraftStore(key, initialText)
  if (key) stores.set(key, store)
  return store
}

export function captureDraft(store: DraftStore): DraftSnapshot {
  const { revision, text } = store.record
  const snapshot = { key: store.key, revision, text }
  taken.set(snapshot, store)
  return snapshot
}

/** Empties a draft after its sending, unless a single letter was typed since, here or in another window. */
export function clearIfUnchanged(snapshot: DraftSnapshot) {
  const store = taken.get(snapshot)
  if (!store || store.key !== snapshot.key) return
  if (store.reread()) store.tell()
  if (store.record.revision === snapshot.revision && store.record.text === snapshot.text) store.write('')
}

/** For tests, which share one page: as after a restart of the application. */
export const forgetDrafts = () => stores.clear()
