import { useMemo } from 'react'
import { type DraftKind, useDraft } from '../../data/drafts/draft.ts'
import { useWorkspace } from '../../lib/workspace.tsx'

/** Each write has a revision of its own: the same words typed once more are new. */
const composerText: DraftKind<string> = {
  area: 'local',
  emptied: '',
  write: text => JSON.stringify({ version: 1, revision: crypto.randomUUID(), text }),
  read(stored) {
    try {
      const { version, revision, text } = JSON.parse(stored)
      return version === 1 && typeof revision === 'string' && revision && typeof text === 'string'
        ? text
        : null
    } catch {
      return null
    }
  },
}

/**
 * The unsent text of a conversation: kept per workspace, surface and conversation, over a restart too. The
 * initial value shows only while nothing was ever written there.
 */
export function useComposerDraft(
  surface: string,
  conversationId: string | null | undefined,
  initialValue = '',
) {
  const scope = [useWorkspace()?.workspaceId, surface, conversationId]
  const draft = useDraft(
    composerText,
    scope.every(Boolean) ? `qv-composer-draft:v1:${JSON.stringify(scope)}` : null,
  )
  const value = draft.value ?? initialValue
  return useMemo(() => {
    const text = () => draft.value ?? initialValue
    return {
      value,
      setValue: (next: string | ((current: string) => string)) =>
        draft.write(typeof next === 'function' ? next(text()) : next),
      /** Puts messages that no turn took before the text, but none that still stands there: its sending was stopped. */
      takeBack(messages: readonly { content: string }[]) {
        if (messages.length === 0) return
        const now = text().trim()
        const back = messages.map(({ content }) => content).filter(content => content !== now)
        draft.write([...back, ...(now ? [text()] : [])].join('\n\n'))
      },
      capture: () => ({ text: text(), ...draft.capture() }),
      discard: draft.clear,
    }
  }, [draft, value, initialValue])
}
export type ComposerDraft = ReturnType<typeof useComposerDraft>
