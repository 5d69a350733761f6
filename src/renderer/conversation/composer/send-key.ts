import type { KeyboardEvent } from 'react'

/** A key that belongs to an input method: it chooses letters, and nothing else may answer it. */
export const isComposing = (press: KeyboardEvent) =>
  press.nativeEvent.isComposing || press.nativeEvent.keyCode === 229

/** Enter alone makes a new line. */
export const isSendKey = (press: KeyboardEvent, evenComposing = false) =>
  press.key === 'Enter' && (press.metaKey || press.ctrlKey) && (evenComposing || !isComposing(press))
