export const DEFAULT_WIDTH = 330
export const MIN_WIDTH = 240
export const MAX_WIDTH = 720

/** The canvas beside it keeps its least width too, where there is room for both. */
export function boundedWidth(width: number, containerWidth: number): number {
  const most =
    containerWidth > 0 ? Math.max(MIN_WIDTH, Math.min(MAX_WIDTH, containerWidth - MIN_WIDTH)) : MAX_WIDTH
  return Math.round(Math.min(most, Math.max(MIN_WIDTH, width)))
}
