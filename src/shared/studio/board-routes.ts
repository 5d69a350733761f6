/*
 * Works out the SVG path and label position of each arrow between placed screens. Neighbours in
 * reading order get a straight line, other pairs in one row a lane below that row, and pairs in
 * different rows a detour through a gutter right of all content. The returned width tells the
 * layout how far the gutters reach, and is 0 if none was used.
 */
import type { BoardConnection } from './board.ts'
import { boardTextHeight } from './board-text.ts'

export const ROUTE_LABEL = { width: 104, size: 13 }

export interface PlacedFrame {
  id: string
  x: number
  y: number
  width: number
  height: number
  /**
   * Bottom of the tallest cell in the row, captions included, so lanes below it cross no screen of
   * that row.
   */
  rowBottom: number
}

export interface LaidOutConnection extends BoardConnection {
  /** SVG path text. */
  path: string
  /** The label's horizontal centre and its top. */
  x: number
  y: number
}

/** Connections between placed screens; the others are skipped. */
export function drawConnections(
  connections: readonly BoardConnection[],
  placed: readonly PlacedFrame[],
  maxRight: number,
): { connections: LaidOutConnection[]; width: number } {
  const byId = new Map(placed.map(frame => [frame.id, frame]))
  const drawn: LaidOutConnection[] = []
  let width = 0
  for (const connection of connections) {
    const from = byId.get(connection.from)
    const to = byId.get(connection.to)
    if (!from || !to) continue
    if (isStraight(from, to, placed)) {
      drawn.push({ ...connection, ...straightRoute(from, to, connection.label) })
      continue
    }
    // Routes between rows run right of everything, each in its own gutter.
    const gutter = maxRight + 64 + 144 * drawn.length
    // Gutters are numbered by all arrows drawn so far, straight ones included: after one other
    // arrow the first gutter lies at `maxRight` + 64 + 144.
    const sameRow = from.rowBottom === to.rowBottom
    drawn.push({ ...connection, ...(sameRow ? routeBelow(from, to) : routeAround(from, to, gutter)) })
    // The label is centred 64 right of the gutter and 104 wide, so it ends at 116, within the 180
    // reserved.
    if (!sameRow) width = Math.max(width, gutter + 180)
  }
  return { connections: drawn, width }
}

/**
 * Any screen between the two rules out a straight line, which would run through it.
 */
const isStraight = (from: PlacedFrame, to: PlacedFrame, placed: readonly PlacedFrame[]) =>
  from.y === to.y &&
  to.x > from.x &&
  !placed.some(frame => frame.y === from.y && frame.x > from.x && frame.x < to.x)

function straightRoute(from: PlacedFrame, to: PlacedFrame, label: string | undefined) {
  const start = from.x + from.width + 12
  const end = to.x - 12
  // Half of the shorter frame, so that the line meets both screens even when their heights differ.
  const centre = from.y + Math.min(from.height, to.height) / 2
  return {
    path: `M ${start} ${centre} H ${end}`,
    x: (start + end) / 2,
    y: centre - boardTextHeight(label, ROUTE_LABEL.width, ROUTE_LABEL.size) - 8,
  }
}

const rightEdge = (frame: PlacedFrame) => ({
  x: frame.x + frame.width + 12,
  centre: frame.y + frame.height / 2,
  lane: frame.rowBottom + 16,
})

/**
 * Leaves and arrives at right edges: out 12, down to the lane, across, then up and back left into
 * the target.
 */
function routeBelow(from: PlacedFrame, to: PlacedFrame) {
  const a = rightEdge(from)
  const b = rightEdge(to)
  return {
    path: `M ${a.x} ${a.centre} H ${a.x + 12} V ${a.lane} H ${b.x + 12} V ${b.centre} H ${b.x}`,
    x: (a.x + b.x) / 2,
    y: a.lane + 12,
  }
}

/**
 * Uses two lanes, one under each row, joined by the vertical stretch in the gutter.
 */
function routeAround(from: PlacedFrame, to: PlacedFrame, gutter: number) {
  const a = rightEdge(from)
  const b = rightEdge(to)
  return {
    path: `M ${a.x} ${a.centre} H ${a.x + 12} V ${a.lane} H ${gutter} V ${b.lane} H ${b.x + 12} V ${b.centre} H ${b.x}`,
    x: gutter + 64,
    y: a.lane + 12,
  }
}
