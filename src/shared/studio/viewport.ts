/*
 * Checks, builds and infers the frame in which a screen is shown. Unknown values go through the
 * parser, which throws unless it finds a supported platform and two whole numbers in range. A
 * medium supplies a frame with its minimum height, and a screen without a viewport gets a platform
 * guessed from its size.
 */
import { isMediumId, type Medium, type MediumId } from './media.ts'
import { hasOnlyKeys, isRecord } from './record.ts'

/** The saved frame of a screen or page, in CSS pixels. */
export interface ScreenViewport {
  platform: MediumId
  width: number
  height: number
}

const isDimension = (value: unknown): value is number =>
  Number.isInteger(value) && (value as number) >= 1 && (value as number) <= 4000

export function parseScreenViewport(value: unknown): ScreenViewport {
  if (!isRecord(value)) throw new Error('Viewport must contain a platform, width and height')
  const { platform, width, height } = value
  if (
    !isMediumId(platform) ||
    !isDimension(width) ||
    !isDimension(height) ||
    !hasOnlyKeys(value, ['platform', 'width', 'height'])
  )
    throw new Error('Invalid viewport: use a supported platform and integer dimensions from 1 to 4000')
  return { platform, width, height }
}

export const viewportForMedium = (medium: Medium): ScreenViewport => ({
  platform: medium.id,
  width: medium.width,
  height: medium.minHeight,
})

/**
 * An absent viewport counts as not wide.
 */
export const isWideFrame = (viewport: Pick<ScreenViewport, 'platform'> | undefined): boolean =>
  viewport?.platform === 'web' || viewport?.platform === 'desktop'

/** Screens recorded before viewports existed keep their size; only the platform is inferred. */
export function viewportForScreen(screen: {
  width: number
  height: number
  viewport?: ScreenViewport
}): ScreenViewport {
  const { width, height, viewport } = screen
  return viewport ?? { platform: platformOfSize(width, height), width, height }
}

/**
 * The order of the checks matters: 390 by 844 is mobile, 480 by 320 is wider than tall and falls
 * through to tablet, exactly 1280 by 820 is desktop, and 1440 by 900 is web.
 */
function platformOfSize(width: number, height: number): MediumId {
  if (width <= 500 && height >= width) return 'mobile'
  if (width < 1100) return 'tablet'
  return width === 1280 && height === 820 ? 'desktop' : 'web'
}
