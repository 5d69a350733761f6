import { useMemo } from 'react'
import { recordOf, textOf } from '../../data/loose.ts'
import { usePreference, writePreference } from '../../lib/preference.ts'
import { NO_FOCUS, type SalesFocus } from './sales-view.ts'

const CHANGED = 'qv-sales-focus-change'
const keyOf = (workspaceId: string) => `qv:sales-focus:${workspaceId}`

function parse(text: string | null): SalesFocus {
  try {
    const { category, subcategory } = recordOf(JSON.parse(text ?? ''))
    if (textOf(category) !== null && textOf(subcategory) !== null)
      return { category, subcategory } as SalesFocus
  } catch {
    // Nothing was chosen yet.
  }
  return NO_FOCUS
}

/** The category that the founder works in, as they last chose it on this device. */
export function useSalesFocus(workspaceId: string | undefined) {
  const text = usePreference(workspaceId ? keyOf(workspaceId) : null, CHANGED)
  const focus = useMemo(() => parse(text), [text])
  const setFocus = (next: SalesFocus) => {
    if (workspaceId) writePreference(keyOf(workspaceId), JSON.stringify(next), CHANGED)
  }
  return [focus, setFocus] as const
}
