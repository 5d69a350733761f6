// Everything that the founder typed and nobody took yet. Each text has a key of its own in web storage: it outlives its
// screen and a reload, every view of it in this window shares it, and other windows follow.
import { useMemo, useSyncExternalStore } from 'react'
import { type Area, storedKeys, tryStored, writeStored } from '../../lib/stored.ts'

/** How one kind of unsaved text is kept. */
export interface DraftKind<Value> {
  /** By "local" it belongs to the device and all its windows, by "window" to one of them. */
  area: Area
  /** Null for what can't be used; it is left alone until the founder types. */
  read(text: string): Value | null
  write(value: Value): string
  /** What stands there once a text was sent or thrown away. Without one its key goes. */
  emptied?: Value
}

const listeners = new Set<() => void>()
const drafts = new Map<string, Draft<unknown>>()
let changes = 0

function tell() {
  changes++
  for (const listener of listeners) listener()
}

export class Draft<Value> {
  value: Value | null = null
  /** False while storage refuses it: then this window alone knows it, and believes storage no more. */
  isKept = true
  /** On its way to whoever takes it, also for a view that was closed and opened again meanwhile. */
  isBusy = false
  #text: string | null = null
  /** As storage last held it, by our own hand or another window's. */
  #stored: string | null = null

  constructor(
    readonly kind: DraftKind<Value>,
    /** Null for a text that nobody else sees and nothing keeps. */
    readonly key: string | null,
  ) {
    this.#text = this.#stored = key === null ? null : (tryStored(key, kind.area) ?? null)
    if (this.#text !== null) this.value = kind.read(this.#text)
  }

  write(value: Value | null) {
    this.value = value
    this.#text = value === null ? null : this.kind.write(value)
    if (this.key !== null) {
      this.isKept = writeStored(this.key, this.#text, this.kind.area)
      if (this.isKept) this.#stored = this.#text
    }
    tell()
  }

  readonly clear = () => this.write(this.kind.emptied ?? null)

  /** Takes over what another window wrote, and says whether there was anything. */
  reread(): boolean {
    if (this.key === null || !this.isKept) return false
    const stored = tryStored(this.key, this.kind.area)
    if (stored === undefined || stored === this.#stored) return false
    this.#text = this.#stored = stored
    this.value = stored === null ? (this.kind.emptied ?? null) : this.kind.read(stored)
    return true
  }

  /**
   * What stands here now: after its sending it goes, or leaves what the next one begins with, unless a letter was typed
   * since, here or in another window.
   */
  capture() {
    const text = this.#text
    return {
      clearIfUnchanged: (left: Value | null = this.kind.emptied ?? null) => {
        if (this.reread()) tell()
        if (this.#text === text) this.write(left)
      },
    }
  }

  async during<Answer>(work: Promise<Answer>): Promise<Answer> {
    this.isBusy = true
    tell()
    try {
      return await work
    } finally {
      this.isBusy = false
      tell()
    }
  }
}

function follow({ key }: Pick<StorageEvent, 'key'>) {
  const changed = [...drafts.values()].filter(draft => (key === null || key === draft.key) && draft.reread())
  // A list of drafts also hears of one that this window never opened.
  if (changed.length > 0 || (key !== null && !drafts.has(key))) tell()
}

export function subscribe(listener: () => void) {
  listeners.add(listener)
  if (listeners.size === 1) {
    window.addEventListener('storage', follow)
    // What another window wrote while nobody listened.
    follow({ key: null })
  }
  return () => {
    listeners.delete(listener)
    if (listeners.size === 0) window.removeEventListener('storage', follow)
  }
}

export function openDraft<Value>(kind: DraftKind<Value>, key: string | null): Draft<Value> {
  const known = key === null ? undefined : (drafts.get(key) as Draft<Value> | undefined)
  if (known) {
    // Its other views hear of it afterwards: this one may be opening while React draws.
    if (known.reread()) queueMicrotask(tell)
    return known
  }
  const draft = new Draft(kind, key)
  if (key !== null) drafts.set(key, draft as Draft<unknown>)
  return draft
}

export function useDraft<Value>(kind: DraftKind<Value>, key: string | null): Draft<Value> {
  const draft = useMemo(() => openDraft(kind, key), [kind, key])
  useSyncExternalStore(subscribe, () => draft.value)
  useSyncExternalStore(subscribe, () => draft.isBusy)
  return draft
}

/** All drafts whose keys begin so, those of an earlier visit included. */
export function useDraftsUnder<Value>(kind: DraftKind<Value>, prefix: string | null): Draft<Value>[] {
  const version = useSyncExternalStore(subscribe, () => changes)
  // biome-ignore lint/correctness/useExhaustiveDependencies: another version is another list
  return useMemo(() => {
    if (prefix === null) return []
    const keys = new Set([...drafts.keys(), ...storedKeys(kind.area)].filter(key => key.startsWith(prefix)))
    return [...keys].map(key => openDraft(kind, key)).filter(({ value }) => value !== null)
  }, [kind, prefix, version])
}

/** For tests, which share one page: as after a restart of the application. */
export const forgetDrafts = () => drafts.clear()
