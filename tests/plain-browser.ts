import { chromium } from 'playwright-core'
import { findBrowser } from '../packages/desktop-platform/browser/find-browser.ts'

/** How long a page is waited for on a busy machine: only a failing test waits this long. */
export const PAGE_PATIENCE_MS = 90_000

/** The browser that the application itself would use, without anything of ours. */
export async function launchPlainBrowser() {
  const browser = await chromium.launch({
    executablePath: findBrowser(),
    // Chromium refuses its sandbox to root.
    chromiumSandbox: process.getuid?.() !== 0,
    args: [
      '--disable-background-networking',
      '--disable-component-update',
      '--disable-sync',
      '--no-first-run',
    ],
    timeout: PAGE_PATIENCE_MS,
  })
  browser.on('context', context => context.setDefaultTimeout(PAGE_PATIENCE_MS))
  return browser
}
