import { isFormOpen, useKeydown } from '../lib/keys.ts'

export type Shortcut = { kind: 'palette' } | { kind: 'go'; to: string }

/** The window's own keys; those of the workspaces belong to the workspace scope. */
function shortcutFor(
  press: Pick<KeyboardEvent, 'key' | 'metaKey' | 'ctrlKey' | 'shiftKey'>,
): Shortcut | null {
  if (!press.metaKey && !press.ctrlKey) return null
  const key = press.key.toLowerCase()
  if (key === 'k') return { kind: 'palette' }
  if (key === 'i' && !press.shiftKey) return { kind: 'go', to: '/decisions' }
  if (key === 'n' && press.shiftKey) return { kind: 'go', to: '/company/discussions?new=1' }
  return null
}

export function useShortcuts(enabled: boolean, run: (shortcut: Shortcut) => void) {
  useKeydown(press => {
    const shortcut = press.isComposing ? null : shortcutFor(press)
    if (!shortcut) return
    press.preventDefault()
    if (!press.repeat && !isFormOpen()) run(shortcut)
  }, enabled)
}
