import type { Browser } from 'playwright-core'
import { afterAll, beforeAll } from 'vitest'
import { launchPlainBrowser } from '../../../tests/plain-browser.ts'

/** One Chromium for all tests of a file. */
export function useChromium(): () => Browser {
  let browser: Browser
  beforeAll(async () => {
    browser = await launchPlainBrowser()
  })
  afterAll(() => browser.close())
  return () => browser
}
