const GAP = 6
const MARGIN = 8

interface Box {
  left: number
  top: number
  bottom: number
  width: number
}
interface Size {
  width: number
  height: number
}

/**
 * Below the control, or above it near the window's bottom; always inside the window's sides. In a column of icons
 * it stands beside them, where it covers none.
 */
export function placeTooltip(
  anchor: Box,
  tip: Size,
  view: Size,
  beside = false,
): { left: number; top: number } {
  if (beside) {
    const centre = (anchor.top + anchor.bottom - tip.height) / 2
    return {
      left: anchor.left + anchor.width + GAP,
      top: Math.min(Math.max(centre, MARGIN), view.height - MARGIN - tip.height),
    }
  }
  const below = anchor.bottom + GAP
  const fits = below + tip.height <= view.height - MARGIN
  const centred = anchor.left + anchor.width / 2 - tip.width / 2
  return {
    top: fits ? below : anchor.top - GAP - tip.height,
    left: Math.min(Math.max(centred, MARGIN), view.width - MARGIN - tip.width),
  }
}
