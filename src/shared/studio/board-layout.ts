/*
 * Turns a page's frames and its optional board into absolute coordinates. Frames are first grouped
 * into sections with grid cells, then each section's grid is measured, and a running `y` moves
 * down through headings, sections and notes while `maxRight` collects the furthest right edge.
 * Connections are routed once all screens are placed, because they need every frame's position and
 * that right edge. Notes come last, below the screens, and the page size follows from all of it.
 */
import { BOARD_STYLE as STYLE, type StudioBoard } from './board.ts'
import { drawConnections, type LaidOutConnection, type PlacedFrame, ROUTE_LABEL } from './board-routes.ts'
import { boardTextHeight } from './board-text.ts'
import { boardCell } from './parse-board.ts'

export interface BoardFrame {
  id: string
  name: string
  width: number
  height: number
}

export interface StudioBoardLayout<Frame extends BoardFrame = BoardFrame> {
  width: number
  height: number
  title?: string
  description?: string
  sections: { id: string; title: string; description?: string; x: number; y: number; width: number }[]
  /** `x` and `y` are the top left of the screen's image. */
  screens: (Frame & { x: number; y: number; caption?: string })[]
  connections: LaidOutConnection[]
  notes: { text: string; label?: string; x: number; y: number; width: number; height: number }[]
}

/** The band above every screen that shows its name, and the gap between a screen and its caption. */
const NAME_BAND = 32
const CAPTION_GAP = 16
/**
 * Width that a column without any screen still takes up.
 */
const EMPTY_COLUMN = 390
/** Frames that no section names. */
const REMAINING = '__remaining'

/** Absolute places of a page's screens and board furniture, the same in the canvas and in captures. */
export function layoutStudioBoard<Frame extends BoardFrame>(
  frames: readonly Frame[],
  board: StudioBoard = {},
): StudioBoardLayout<Frame> {
  const { title, description, connections = [] } = board
  const layout: StudioBoardLayout<Frame> = {
    width: 0,
    height: 0,
    ...(title !== undefined && { title }),
    ...(description !== undefined && { description }),
    sections: [],
    screens: [],
    connections: [],
    notes: [],
  }
  const left = STYLE.padding
  let y = STYLE.padding
  if (title) y += boardTextHeight(title, STYLE.textWidth, STYLE.titleSize) + 16
  if (description) y += boardTextHeight(description, STYLE.textWidth, STYLE.bodySize) + 32
  // A heading claims the full text width however short it is, since its text may wrap anywhere
  // within that width.
  let maxRight = title || description ? left + STYLE.textWidth : left

  // One gap for the whole page: the normal row gap, or the tallest label plus 48. A label of three
  // lines at size 13 needs 62.4 + 48 = 110.4. Connections that are skipped later, because a screen
  // is missing, count here too.
  const routeGap = connections.reduce(
    (gap, { label }) => Math.max(gap, boardTextHeight(label, ROUTE_LABEL.width, ROUTE_LABEL.size) + 48),
    STYLE.rowGap as number,
  )
  // The same screens as in `layout.screens`, but with the row's bottom edge, which the routes
  // need.
  const placed: PlacedFrame[] = []
  for (const section of sectionsToLayOut(frames, board)) {
    const { id, title, description } = section
    layout.sections.push({
      id,
      title,
      ...(description !== undefined && { description }),
      x: left,
      y,
      width: STYLE.textWidth,
    })
    if (title) y += boardTextHeight(title, STYLE.textWidth, STYLE.sectionSize) + 12
    if (description) y += boardTextHeight(description, STYLE.textWidth, STYLE.bodySize) + 16
    // The extra 24 separates a heading from its screens, so a section without one starts its grid
    // right at `y`.
    if (title || description) {
      y += 24
      maxRight = Math.max(maxRight, left + STYLE.textWidth)
    }
    const grid = layoutGrid(section.entries, routeGap)
    let bottom = y
    for (const { frame, caption, column, row } of section.entries) {
      const x = left + grid.columnOffset(column)
      // The name band sits above the image, so the image starts 32 below the row's top: with a
      // padding of 40 and no headings, at 72.
      const top = y + grid.rowOffset(row) + NAME_BAND
      // Equal for all screens of a row, whatever their own height; the router recognises a shared
      // row by this value.
      const rowBottom = y + grid.rowOffset(row) + grid.rowHeight(row)
      // The spread carries along any further fields of the caller's frame type.
      layout.screens.push({ ...frame, x, y: top, ...(caption !== undefined && { caption }) })
      placed.push({ id: frame.id, x, y: top, width: frame.width, height: frame.height, rowBottom })
      maxRight = Math.max(maxRight, x + frame.width)
      bottom = Math.max(bottom, rowBottom)
    }
    // Uses the larger gap so that a lane and its label under the last row fit before whatever
    // follows.
    y = bottom + Math.max(STYLE.sectionGap, routeGap)
  }

  // Has to run before the notes: the gutters start from the right edge of the screens and headings
  // alone.
  const routes = drawConnections(connections, placed, maxRight)
  layout.connections = routes.connections
  const screens = new Map(layout.screens.map(screen => [screen.id, screen]))
  for (const note of board.notes ?? []) {
    // A note that names a screen which isn't placed is laid out like a loose one, without a label
    // and at text width.
    const anchor = note.screen === undefined ? undefined : screens.get(note.screen)
    const width = anchor?.width ?? STYLE.textWidth
    const textHeight = boardTextHeight(note.text, width - 32, STYLE.bodySize) + 32
    // An anchored note needs 32 more for its label. One line of body text, 25.6 high, gives 25.6 +
    // 32 + 32 = 89.6, against 57.6 for a loose note.
    const height = anchor ? textHeight + 32 : textHeight
    layout.notes.push({
      text: note.text,
      ...(anchor && { label: anchor.name }),
      x: left,
      y,
      width,
      height,
    })
    y += height + 16
    maxRight = Math.max(maxRight, left + width)
  }
  // The routes' width is 0 when no arrow uses a gutter, so the content then decides.
  layout.width = Math.max(routes.width, maxRight + STYLE.padding)
  layout.height = Math.max(1, y + STYLE.padding)
  return layout
}

interface Entry<Frame> {
  frame: Frame
  caption?: string
  column: number
  row: number
}

/** Items whose screen wasn't given are skipped but keep counting positions. */
function sectionsToLayOut<Frame extends BoardFrame>(frames: readonly Frame[], board: StudioBoard) {
  const byId = new Map(frames.map(frame => [frame.id, frame]))
  const named = new Set<string>()
  const sections = (board.sections ?? []).map(section => ({
    ...section,
    entries: section.screens.flatMap((item, position): Entry<Frame>[] => {
      // Recorded before the frame is looked up; whatever is listed here stays out of the remaining
      // section.
      named.add(item.screen)
      const frame = byId.get(item.screen)
      return frame
        ? [
            {
              frame,
              ...boardCell(item, position),
              ...(item.caption !== undefined && { caption: item.caption }),
            },
          ]
        : []
    }),
  }))
  // Keeps the given order, so that frames without a board follow the default cells by position.
  const remaining = frames.filter(frame => !named.has(frame.id))
  if (remaining.length)
    sections.push({
      id: REMAINING,
      title: '',
      screens: [],
      entries: remaining.map((frame, position) => ({ frame, ...boardCell({}, position) })),
    })
  return sections
}

/**
 * Measures a section's grid: a column is as wide as its widest frame, a row as tall as its tallest
 * frame with name band and caption.
 */
function layoutGrid(entries: readonly Entry<BoardFrame>[], routeGap: number) {
  const columns = new Map<number, number>()
  const rows = new Map<number, number>()
  for (const { frame, caption, column, row } of entries) {
    const captionHeight = boardTextHeight(caption, frame.width, STYLE.captionSize)
    // A missing or empty caption has height 0 and then takes no gap either.
    const height = frame.height + NAME_BAND + (captionHeight ? captionHeight + CAPTION_GAP : 0)
    columns.set(column, Math.max(columns.get(column) ?? 0, frame.width))
    rows.set(row, Math.max(rows.get(row) ?? 0, height))
  }
  // Adds up the sizes before an index, so column or row 0 has offset 0.
  const sum = (count: number, size: (index: number) => number) => {
    let total = 0
    for (let index = 0; index < count; index++) total += size(index)
    return total
  }
  return {
    columnOffset: (column: number) =>
      sum(column, index => (columns.get(index) ?? EMPTY_COLUMN) + STYLE.columnGap),
    // An empty row has no height but still adds its gap, unlike an empty column, which keeps a
    // width of 390.
    rowOffset: (row: number) => sum(row, index => (rows.get(index) ?? 0) + routeGap),
    rowHeight: (row: number) => rows.get(row) ?? 0,
  }
}
