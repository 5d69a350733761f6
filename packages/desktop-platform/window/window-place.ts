import { mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { isDeepStrictEqual } from 'node:util'
import type { DevToolsSession } from '../browser/devtools.ts'
import type { Signal } from '../signals.ts'

export interface WindowPlace {
  x: number
  y: number
  width: number
  height: number
  maximized: boolean
}

/** Checked by hand: this is read before the browser can start, and a schema library takes longer to load. */
function isPlace(value: unknown): value is WindowPlace {
  const { x, y, width, height, maximized } = value as WindowPlace
  const isSize = (size: number) => Number.isInteger(size) && size >= 200
  return [x, y].every(Number.isInteger) && isSize(width) && isSize(height) && typeof maximized === 'boolean'
}

const FILE = 'window-place.json'

/** Where the window stood when it was last seen; none at the first start or when the file can't be read. */
export function readWindowPlace(folder: string): WindowPlace | undefined {
  try {
    const place: unknown = JSON.parse(readFileSync(path.join(folder, FILE), 'utf8'))
    return isPlace(place) ? place : undefined
  } catch {
    return undefined
  }
}

export function saveWindowPlace(folder: string, place: WindowPlace): void {
  const file = path.join(folder, FILE)
  mkdirSync(folder, { recursive: true, mode: 0o700 })
  writeFileSync(`${file}.tmp`, JSON.stringify(place))
  renameSync(`${file}.tmp`, file)
}

export interface Area {
  left: number
  top: number
  width: number
  height: number
}

/** Some systems count the title bar as part of the window, others don't. */
const TITLE_BAR = 48
/** Windows counts edges that nobody sees as part of the window. */
const UNSEEN_EDGE = 16

/** One side of a window, moved and cut only where it reaches beyond the room that it has. */
function fitted(start: number, length: number, from: number, room: number): [number, number] {
  if (start >= from - UNSEEN_EDGE && start + length <= from + room + UNSEEN_EDGE) return [start, length]
  const cut = Math.min(length, room)
  return [Math.min(Math.max(start, from), from + room - cut), cut]
}

/** A window opens where it was left, perhaps on a larger screen that is gone. */
function intoSight(window: Area, room: Area): Area {
  const [left, width] = fitted(window.left, window.width, room.left, room.width)
  const [top, height] = fitted(window.top, window.height, room.top, room.height)
  return { left, top, width, height }
}

/** Grown to what it takes to work in, unless the screen has no room for that: its end would be out of sight. */
const grown = (length: number, least: number, room: number) =>
  room < least ? length : Math.max(length, least)

/**
 * Notes the window's place after each change, brings a new window into sight, and grows one that was made too small to
 * work in. `changed` says what the screen leaves to windows, beside its bars.
 */
export function keepWindowPlace(
  folder: string,
  browser: DevToolsSession,
  targetId: string,
  { minWidth, minHeight }: { minWidth: number; minHeight: number },
  changed: Signal<[Area]>,
): void {
  let timer: NodeJS.Timeout | undefined
  let isNew = true
  changed.on(room => {
    clearTimeout(timer)
    timer = setTimeout(() => note(room).catch(() => {}), 300)
  })
  async function note(room: Area): Promise<void> {
    const { windowId, bounds } = await browser.send('Browser.getWindowForTarget', { targetId })
    const { left = 0, top = 0, width = minWidth, height = minHeight, windowState } = bounds
    if (windowState !== 'normal' && windowState !== 'maximized') return
    const maximized = windowState === 'maximized'
    const now = { left, top, width, height }
    const wanted = isNew ? intoSight(now, room) : { ...now }
    isNew = false
    wanted.width = grown(wanted.width, minWidth, room.width)
    wanted.height = grown(wanted.height, minHeight, room.height - TITLE_BAR)
    if (!maximized && !isDeepStrictEqual(wanted, now)) {
      await browser.send('Browser.setWindowBounds', { windowId, bounds: wanted })
    }
    saveWindowPlace(folder, { x: left, y: top, width, height, maximized })
  }
}
