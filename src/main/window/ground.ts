import type { ColorMode, TitleBarOverlay } from '@quorvane/desktop-platform'

/** Height of the renderer's own title bar, which the window controls must match. */
export const TITLEBAR_HEIGHT = 58

/** What shows before the page has painted. */
const GROUND: Record<ColorMode, string> = { light: '#f3f1ec', dark: '#1a1816' }
const SYMBOLS: Record<ColorMode, string> = { light: '#675f57', dark: '#b3aa9f' }

export const groundFor = (mode: ColorMode) => GROUND[mode]

export const overlayFor = (mode: ColorMode): TitleBarOverlay => ({
  color: GROUND[mode],
  symbolColor: SYMBOLS[mode],
  height: TITLEBAR_HEIGHT,
})
