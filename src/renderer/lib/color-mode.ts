import { desktopBridge } from './desktop.ts'
import { readPreference, usePreference, writePreference } from './preference.ts'

export type ColorMode = 'light' | 'dark'
export type ColorChoice = ColorMode | 'system'

const KEY = 'qv-theme'
const CHANGED = 'qv-theme-change'
const SYSTEM_DARK = '(prefers-color-scheme: dark)'

const toChoice = (stored: string | null): ColorChoice =>
  stored === 'light' || stored === 'dark' ? stored : 'system'

export const read = (): ColorChoice => toChoice(readPreference(KEY))

export function systemPrefersDark(): boolean {
  try {
    return window.matchMedia(SYSTEM_DARK).matches
  } catch {
    return false
  }
}

/** Shows the choice at once and tells the main process, which paints the window's own ground to match. */
export function apply(choice: ColorChoice): ColorMode {
  if (choice === 'system') document.documentElement.removeAttribute('data-theme')
  else document.documentElement.setAttribute('data-theme', choice)
  const mode = choice === 'system' ? (systemPrefersDark() ? 'dark' : 'light') : choice
  desktopBridge()?.setTheme?.(mode)
  return mode
}

/** Once, before the first screen: applies the stored choice and follows the system while it decides. */
export function startColorMode() {
  apply(read())
  window.matchMedia?.(SYSTEM_DARK).addEventListener('change', () => apply(read()))
}

function setChoice(choice: ColorChoice) {
  writePreference(KEY, choice, CHANGED)
  apply(choice)
}

export function useColorChoice() {
  return { choice: toChoice(usePreference(KEY, CHANGED)), setChoice }
}
