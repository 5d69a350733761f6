// What a document in a frame may say to the canvas. The sender is anybody: the caller compares the windows.
import type { PageToCanvasMessage } from '@shared/page-bridge.ts'

type Message<Type extends PageToCanvasMessage['type']> = Extract<PageToCanvasMessage, { type: Type }>

const isObject = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null

/**
 * Number.isFinite converts nothing: numeric text, a missing field, NaN and infinities all fail, so
 * none reaches the arithmetic of the view.
 */
const hasNumbers = (value: Record<string, unknown>, names: string[]) =>
  names.every(name => Number.isFinite(value[name]))

const WHEEL = ['deltaX', 'deltaY', 'clientX', 'clientY']
const POINTER = ['pointerId', 'button', 'buttons', 'clientX', 'clientY', 'screenX', 'screenY']
/**
 * Typed as unknown so that includes accepts a value not yet checked.
 */
const POINTER_KINDS: unknown[] = ['pointerdown', 'pointermove', 'pointerup', 'pointercancel']

/**
 * Holds only for the screen whose id the caller expects. ctrlKey must be true, since a screen
 * reports a wheel only when it zooms.
 */
export const isCanvasWheelIntent = (
  value: unknown,
  bridgeId: string,
): value is Message<'quorvane:canvas-wheel'> =>
  isObject(value) &&
  value.type === 'quorvane:canvas-wheel' &&
  value.bridgeId === bridgeId &&
  hasNumbers(value, WHEEL) &&
  value.ctrlKey === true &&
  typeof value.shiftKey === 'boolean'

/**
 * Ignores which screen it came from: while selecting, an Escape from any of them ends the
 * selection.
 */
export const isAnyCanvasEscape = (value: unknown): value is Message<'quorvane:canvas-escape'> =>
  isObject(value) && value.type === 'quorvane:canvas-escape'

export const isCanvasEscapeIntent = (
  value: unknown,
  bridgeId: string,
): value is Message<'quorvane:canvas-escape'> => isAnyCanvasEscape(value) && value.bridgeId === bridgeId

/**
 * Here ctrlKey may be either: the caller zooms with it and pans without it.
 */
export const isPageWheelIntent = (value: unknown): value is Message<'quorvane:page-wheel'> =>
  isObject(value) &&
  value.type === 'quorvane:page-wheel' &&
  hasNumbers(value, WHEEL) &&
  typeof value.ctrlKey === 'boolean' &&
  typeof value.shiftKey === 'boolean'

export const isPagePointerIntent = (value: unknown): value is Message<'quorvane:page-pointer'> =>
  isObject(value) &&
  value.type === 'quorvane:page-pointer' &&
  POINTER_KINDS.includes(value.kind) &&
  hasNumbers(value, POINTER)

/**
 * Only an error has to bring a message; a rendered screen needs nothing but its state.
 */
const isStatus = (status: unknown) =>
  isObject(status) &&
  (status.state === 'rendered' || (status.state === 'error' && typeof status.message === 'string'))

/**
 * A report without screens passes, while a single malformed status rejects it whole.
 */
export const isPageReady = (value: unknown): value is Message<'quorvane:page-ready'> =>
  isObject(value) &&
  value.type === 'quorvane:page-ready' &&
  isObject(value.screens) &&
  Object.values(value.screens).every(isStatus)

/**
 * src must be present even when there is none: null passes, undefined does not.
 */
export const isElementSelectedIntent = (value: unknown): value is Message<'quorvane:element-selected'> =>
  isObject(value) &&
  value.type === 'quorvane:element-selected' &&
  typeof value.screenId === 'string' &&
  (value.src === null || typeof value.src === 'string') &&
  typeof value.tag === 'string' &&
  typeof value.label === 'string'
