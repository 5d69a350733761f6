import { DEVICE_RADII } from '@shared/studio/device-presentation.ts'

/** What device chrome measures, in pixels. */
export const CHROME_MEASURES = {
  ios: { top: 54, bottom: 34, radius: DEVICE_RADII.ios },
  android: { top: 28, bottom: 24, radius: DEVICE_RADII.android },
  browser: { top: 72, bottom: 0, radius: DEVICE_RADII.browser },
} as const

export const PHONE_MARKS = {
  ios: { timeLeft: 28, timeSize: 15, indicatorsRight: 26, homeBottom: 8, homeWidth: 134, homeHeight: 5 },
  android: { timeLeft: 22, timeSize: 13, indicatorsRight: 20, homeBottom: 7, homeWidth: 108, homeHeight: 4 },
} as const

export const IN_FRONT = 2147483647
export const DARK_INK = '#161616'
export const LIGHT_INK = '#ffffff'

/** A rounded rectangle as a CSS path: the corners of a device. */
export const roundedClip = (w: number, h: number, r: number) =>
  `path("M${r} 0L${w - r} 0Q${w} 0 ${w} ${r}L${w} ${h - r}Q${w} ${h} ${w - r} ${h}` +
  `L${r} ${h}Q0 ${h} 0 ${h - r}L0 ${r}Q0 0 ${r} 0Z")`
