// The theme of the page, for its hosts and for the screens that it shows in frames, which see no style of the page.
import { screenHosts } from './hosts.ts'
import { inkPhonesSoon } from './phone-ink.ts'

export const frameIn = (host: HTMLElement) => host.querySelector('iframe')?.contentWindow

export const themeMessage = () => ({
  type: 'quorvane:theme',
  mode: document.documentElement.dataset.theme,
  css: document.querySelector('style[data-quorvane-theme]')?.textContent ?? undefined,
})

/** Frames that could listen before this page did have asked in vain. */
export function tellFrames(): void {
  for (const host of screenHosts()) frameIn(host)?.postMessage(themeMessage(), '*')
}

export function applyTheme(mode: unknown): void {
  if (mode !== 'light' && mode !== 'dark') return
  const root = document.documentElement
  root.dataset.theme = mode
  root.style.colorScheme = mode
  for (const host of screenHosts()) host.dataset.theme = mode
  tellFrames()
  inkPhonesSoon()
}
