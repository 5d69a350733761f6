import { useCallback, useMemo } from 'react'
import { authClient } from '../../lib/auth-client.ts'
import { accountDraftKey } from '../../lib/draft-key.ts'
import type { Area } from '../../lib/stored.ts'
import { useWorkspace } from '../../lib/workspace.tsx'
import { type Draft, type DraftKind, openDraft, useDraft, useDraftsUnder } from './draft.ts'

export interface OwnDrafts<Value> extends DraftKind<Value> {
  name: string
}

/**
 * One kind of text that a founder leaves unsaved: notes, answers, forms. Make it once, beside what is written. It takes
 * a new name when its shape changes.
 */
export const ownDrafts = <Value>(name: string, area: Area = 'window'): OwnDrafts<Value> => ({
  name,
  area,
  read(text) {
    try {
      return JSON.parse(text)
    } catch {
      return null
    }
  },
  write: JSON.stringify,
})

/** The key of one text of the founder who is signed in, in the workspace that is open; null until both are known. */
export function useOwnKey(name: string) {
  const accountId = authClient.useSession().data?.user.id
  const workspaceId = useWorkspace()?.workspaceId
  return useCallback(
    (id: string | null) =>
      accountId && workspaceId && id !== null ? accountDraftKey(name, accountId, workspaceId, id) : null,
    [name, accountId, workspaceId],
  )
}

export const useOwnDraft = <Value>(kind: OwnDrafts<Value>, id: string | null): Draft<Value> =>
  useDraft(kind, useOwnKey(kind.name)(id))

/** For words that stand beside a new record: they go on beside the saved one. */
export function useTakeAlong<Value>(kind: OwnDrafts<Value>) {
  const keyOf = useOwnKey(kind.name)
  return useCallback(
    (from: string, to: string) => {
      const draft = openDraft(kind, keyOf(from))
      if (draft.value === null) return
      openDraft(kind, keyOf(to)).write(draft.value)
      draft.clear()
    },
    [kind, keyOf],
  )
}

/** All of one kind, by their ids. */
export function useOwnDrafts<Value>(kind: OwnDrafts<Value>): ReadonlyMap<string, Draft<Value>> {
  const key = useOwnKey(kind.name)('')
  const found = useDraftsUnder(kind, key?.slice(0, -'""]'.length) ?? null)
  return useMemo(
    () => new Map(found.map(draft => [JSON.parse(draft.key!.slice(draft.key!.indexOf('[')))[2], draft])),
    [found],
  )
}
