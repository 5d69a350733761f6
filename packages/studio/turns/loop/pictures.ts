import type { PictureSets, Pictures } from '../leaving/build-handoff.ts'
import type { PreviewedScreen } from './diagnostics.ts'

type Frame = 'screenshot' | 'screenshotHiDpi'

const framesOf = (previewed: readonly PreviewedScreen[], frame: Frame): Pictures =>
  Object.fromEntries(
    previewed.flatMap(({ screen, preview }) => (preview[frame] ? [[screen.id, preview[frame]]] : [])),
  )

/** Further sets are for every screen or not there. */
export function picturesOf(
  light: readonly PreviewedScreen[],
  dark: readonly PreviewedScreen[],
): PictureSets<Pictures> {
  const complete = <Name extends string>(name: Name, previewed: readonly PreviewedScreen[], frame: Frame) => {
    const pictures = framesOf(previewed, frame)
    const isComplete = previewed.length > 0 && Object.keys(pictures).length === previewed.length
    return isComplete ? { [name]: pictures } : {}
  }
  return {
    screenshots: framesOf(light, 'screenshot'),
    ...complete('screenshotsHiDpi', light, 'screenshotHiDpi'),
    ...complete('screenshotsDark', dark, 'screenshot'),
    ...complete('screenshotsDarkHiDpi', dark, 'screenshotHiDpi'),
  }
}
