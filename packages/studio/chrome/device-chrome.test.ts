/*
 * Checks the measures of a device's chrome and how that chrome is written into a document. The
 * document tests rely on the original being recoverable: chrome can be added, swapped for another
 * platform's and removed, and the text must come back exactly.
 */
import { expect, test } from 'vitest'
import { deviceChromeMetrics } from './device-chrome.ts'
import { presentDeviceDocument, scanDocument } from './device-document.ts'

/**
 * Large enough that half of either side exceeds every platform's radius, so the radii appear
 * uncapped.
 */
const PHONE = { width: 390, height: 844 }

// On the 40 × 40 screen the iOS radius of 28 is capped at half a side, 20.
test.each([
  [{ platform: 'ios' }, PHONE, { top: 54, bottom: 34, radius: 28, time: '9:41', appearance: 'auto' }],
  [
    { platform: 'ios', time: '7:05', appearance: 'dark' },
    { width: 40, height: 40 },
    { radius: 20, time: '7:05', appearance: 'dark' },
  ],
  [{ platform: 'android' }, PHONE, { top: 28, bottom: 24, radius: 22 }],
  [{ platform: 'browser' }, PHONE, { top: 72, bottom: 0, radius: 10, title: 'Shop' }],
])('measures %o', (device, viewport, expected) => {
  expect(deviceChromeMetrics(device, viewport, 'Shop')).toMatchObject({
    platform: device.platform,
    ...expected,
  })
})

/**
 * The closing head tags in the comment and the script are decoys; the style belongs before the
 * real one.
 */
const DOCUMENT = `<html><head><!-- </head> --><script>"</head>"</script></head><body><p>Text</p></body></html>`

test('writes chrome once, replaces it and takes it away', () => {
  const ios = presentDeviceDocument(DOCUMENT, { platform: 'ios' }, PHONE)
  expect(ios).toContain('"</head>"</script><style data-quorvane-device="style">')
  // Writing the same chrome again must change nothing, otherwise each save would add another copy.
  expect(presentDeviceDocument(ios, { platform: 'ios' }, PHONE)).toBe(ios)
  const android = presentDeviceDocument(ios, { platform: 'android' }, PHONE)
  expect(android).toBe(presentDeviceDocument(DOCUMENT, { platform: 'android' }, PHONE))
  // With platform 'none' the viewport is not checked, so even a zero width is accepted and the
  // chrome is simply removed.
  expect(presentDeviceDocument(android, { platform: 'none' }, { width: 0, height: 40_000 })).toBe(DOCUMENT)
  expect(scanDocument(android).document).toBe(DOCUMENT)
  // Without head or body tags, style and script are appended at the end.
  expect(presentDeviceDocument('<p>Bare', { platform: 'ios' }, PHONE)).toMatch(
    /^<p>Bare<style .*<\/script>$/s,
  )
})

// 40,000 is positive and finite but still refused with the same message, so there is an upper
// bound as well.
test.each([0, -1, 40_000, Number.NaN, Number.POSITIVE_INFINITY])('refuses a viewport of %d pixels', width => {
  expect(() => presentDeviceDocument(DOCUMENT, { platform: 'ios' }, { width, height: 844 })).toThrow(
    'Device viewport dimensions must be positive finite pixels',
  )
})
