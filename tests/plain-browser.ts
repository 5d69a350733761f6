import { chromium } from 'playwright-core'
import { findBrowser } from '../packages/desktop-platform/browser/find-browser.ts'

/** The browser that the application itself would use, without anything of ours. */
export const launchPlainBrowser = () =>
  chromium.launch({
    executablePath: findBrowser(),
    // Chromium refuses its sandbox to root.
    chromiumSandbox: process.getuid?.() !== 0,
    args: [
      '--disable-background-networking',
      '--disable-component-update',
      '--disable-sync',
      '--no-first-run',
    ],
  })
