// The one way to picture a whole screen, for hand-offs, boards and exports: laid out in its own window, captured in
// its whole height.
import type { WorkspaceScreen } from '@shared/studio/screen.ts'
import { MAX_MEASURED_HEIGHT, screenWindow } from '../workspace/screens/screen-window.ts'
import type { PictureHeights, PreviewViewport } from './preview.ts'

/** What to ask of a preview. A screen grows with its content and never shrinks. */
export const wholeScreen = (
  screen: WorkspaceScreen,
  scale?: number,
): { viewport: PreviewViewport; whole: PictureHeights } => ({
  viewport: { ...screenWindow(screen), ...(scale && { scale }) },
  whole: { least: screen.height, most: MAX_MEASURED_HEIGHT },
})

export const pictureHeight = ({ least, most }: PictureHeights, contentHeight: number): number =>
  Math.max(least, Math.min(contentHeight, most))
