import { useMemo, useSyncExternalStore } from 'react'
import { useWorkspace } from '../../lib/workspace.tsx'
import { captureDraft, clearIfUnchanged, openDraft } from './draft-store.ts'

export type { DraftSnapshot } from './draft-store.ts'
export { clearIfUnchanged }

/**
 * The unsent text of a conversation: kept per workspace, surface and conversation, over a restart too. The
 * initial value shows only while nothing was ever written there.
 */
export function useComposerDraft(
  surface: string,
  conversationId: string | null | undefined,
  initialValue = '',
) {
  const workspaceId = useWorkspace()?.workspaceId ?? null
  // A later initial value must not take the place of what was typed since.
  // biome-ignore lint/correctness/useExhaustiveDependencies: see above
  const store = useMemo(
    () => openDraft([workspaceId, surface, conversationId ?? null], initialValue),
    [workspaceId, surface, conversationId],
  )
  const { text } = useSyncExternalStore(store.subscribe, () => store.record)
  return useMemo(
    () => ({
      value: text,
      setValue: (next: string | ((current: string) => string)) =>
        store.write(typeof next === 'function' ? next(store.record.text) : next),
      /** Puts messages that no turn took before the text, but none that still stands there: its sending was stopped. */
      takeBack(messages: readonly { content: string }[]) {
        if (messages.length === 0) return
        const { text } = store.record
        const back = messages.map(({ content }) => content).filter(content => content !== text.trim())
        store.write([...back, ...(text.trim() ? [text] : [])].join('\n\n'))
      },
      capture: () => captureDraft(store),
      clearIfUnchanged,
      discard: () => store.write(''),
    }),
    [store, text],
  )
}
export type ComposerDraft = ReturnType<typeof useComposerDraft>
