import { hasOnlyKeys, isRecord } from './record.ts'
import { isWideFrame, type ScreenViewport } from './viewport.ts'

const PLATFORMS = ['ios', 'android', 'browser', 'none'] as const
const APPEARANCES = ['light', 'dark', 'auto'] as const

/** The chrome that the host draws around a screen; the platform `none` means no chrome. */
export interface DevicePresentation {
  platform: (typeof PLATFORMS)[number]
  appearance?: (typeof APPEARANCES)[number]
  /** The clock in the status bar, such as 9:41. */
  time?: string
}

/** How round the corners of each device are, in pixels. */
export const DEVICE_RADII = { ios: 28, android: 22, browser: 10, none: 0 } as const

const CLOCK = /^(?:\d|[01]\d|2[0-3]):[0-5]\d$/

export function parseDevicePresentation(value: unknown): DevicePresentation {
  if (!isRecord(value)) throw new Error('Device presentation must be an object')
  const platform = Object.hasOwn(value, 'platform')
    ? PLATFORMS.find(known => known === value.platform)
    : undefined
  const appearance = APPEARANCES.find(known => known === value.appearance)
  const time = typeof value.time === 'string' && CLOCK.test(value.time) ? value.time : undefined
  if (
    !platform ||
    !hasOnlyKeys(value, ['platform', 'appearance', 'time']) ||
    (value.appearance !== undefined && !appearance) ||
    (value.time !== undefined && !time)
  )
    throw new Error('Invalid device platform, appearance, or time')
  return { platform, ...(appearance && { appearance }), ...(time && { time }) }
}

/** The phone chrome of a screen for which nobody chose a device. */
export const defaultDevicePresentation = (width: number, height: number): DevicePresentation | undefined =>
  Number.isFinite(width) &&
  Number.isFinite(height) &&
  width >= 280 &&
  width <= 500 &&
  height >= 480 &&
  height >= width
    ? { platform: 'ios' }
    : undefined

/** A wide frame shows a browser bar when asked for one, and never phone chrome. */
export const wideDevicePresentation = (explicit?: DevicePresentation): DevicePresentation =>
  explicit?.platform === 'browser' ? parseDevicePresentation(explicit) : { platform: 'none' }

/** The frame and device settings that a named page holds for its screens, by source path. */
export interface PageFrameSettings {
  viewport?: ScreenViewport
  viewports?: Record<string, ScreenViewport>
  device?: DevicePresentation
  devices?: Record<string, DevicePresentation>
}

const own = <T>(map: Record<string, T> | undefined, key: string): T | undefined =>
  map && Object.hasOwn(map, key) ? map[key] : undefined

export const pageViewport = (page: PageFrameSettings | undefined, sourcePath: string) =>
  own(page?.viewports, sourcePath) ?? page?.viewport

export const pageDevice = (page: PageFrameSettings | undefined, sourcePath: string) =>
  own(page?.devices, sourcePath) ?? page?.device

const GENERATED_SCREEN = /^screens\/[^/]+\.(?:tsx|jsx|html?)$/i

export function resolveDevicePresentation(
  sourcePath: string,
  viewport: { width: number; height: number },
  page?: PageFrameSettings,
): DevicePresentation | undefined {
  const explicit = pageDevice(page, sourcePath)
  if (isWideFrame(pageViewport(page, sourcePath))) return wideDevicePresentation(explicit)
  if (explicit) return parseDevicePresentation(explicit)
  return GENERATED_SCREEN.test(sourcePath)
    ? defaultDevicePresentation(viewport.width, viewport.height)
    : undefined
}
