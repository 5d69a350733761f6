/*
 * Holds the fixed table of artboard sizes and writes it out as prompt text. Each preset pairs a
 * viewport with a device presentation, and the guidance function serialises just those two beside
 * the label, so an edit to the table changes the text too. Two presets share 390 by 844 and differ
 * by platform: `mobile` for the iPhone, `web` for the narrow browser.
 */
import type { DevicePresentation } from './device-presentation.ts'
import type { ScreenViewport } from './viewport.ts'

export interface ArtboardPreset {
  /**
   * Stays out of the guidance text, which names a preset by its label.
   */
  id: string
  label: string
  viewport: ScreenViewport
  device: DevicePresentation
}

/** The only official artboards; other sizes come from explicit dimensions. */
export const ARTBOARDS: readonly ArtboardPreset[] = [
  {
    id: 'iphone',
    label: 'iPhone',
    viewport: { platform: 'mobile', width: 390, height: 844 },
    device: { platform: 'ios' },
  },
  {
    id: 'android',
    label: 'Android phone',
    viewport: { platform: 'mobile', width: 412, height: 915 },
    device: { platform: 'android' },
  },
  {
    id: 'browser-wide',
    label: 'Browser, wide',
    viewport: { platform: 'web', width: 1440, height: 900 },
    device: { platform: 'browser' },
  },
  {
    id: 'browser-medium',
    label: 'Browser, medium',
    viewport: { platform: 'web', width: 1024, height: 768 },
    device: { platform: 'browser' },
  },
  {
    id: 'browser-narrow',
    label: 'Browser, narrow',
    viewport: { platform: 'web', width: 390, height: 844 },
    device: { platform: 'browser' },
  },
]

/** The author copies these members into `pages.json` unchanged. */
export const artboardGuidance = (): string =>
  ARTBOARDS.map(
    ({ label, viewport, device }) =>
      `- ${label}: "viewport":${JSON.stringify(viewport)},"device":${JSON.stringify(device)}`,
  ).join('\n')
