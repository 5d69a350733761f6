import { type DevicePresentation, parseDevicePresentation } from '@shared/studio/device-presentation.ts'
import { CHROME_MEASURES } from './measures.ts'

/** How much of a screen its device covers, and what the device shows there. */
export interface DeviceChrome {
  platform: 'ios' | 'android' | 'browser'
  top: number
  bottom: number
  radius: number
  time: string
  appearance: 'light' | 'dark' | 'auto'
  /** The page name in the tab of a browser. */
  title?: string
}

export function deviceChromeMetrics(
  device: unknown,
  viewport: { width: number; height: number },
  title?: string,
): DeviceChrome | undefined {
  const parsed = device === undefined || device === null ? undefined : parseDevicePresentation(device)
  if (!parsed || parsed.platform === 'none') return undefined
  const { platform, time = '9:41', appearance = 'auto' }: DevicePresentation = parsed
  const { top, bottom, radius } = CHROME_MEASURES[platform]
  return {
    platform,
    top,
    bottom,
    radius: Math.min(radius, viewport.width / 2, viewport.height / 2),
    time,
    appearance,
    ...(platform === 'browser' && title && { title }),
  }
}
