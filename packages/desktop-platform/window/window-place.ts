import { mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs'
import path from 'node:path'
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

/** Notes the window's place after each change, and grows a window that was made too small to work in. */
export function keepWindowPlace(
  folder: string,
  browser: DevToolsSession,
  targetId: string,
  { minWidth, minHeight }: { minWidth: number; minHeight: number },
  changed: Signal,
): void {
  let timer: NodeJS.Timeout | undefined
  changed.on(() => {
    clearTimeout(timer)
    timer = setTimeout(() => note().catch(() => {}), 300)
  })
  async function note(): Promise<void> {
    const { windowId, bounds } = await browser.send('Browser.getWindowForTarget', { targetId })
    const { left = 0, top = 0, width = minWidth, height = minHeight, windowState } = bounds
    if (windowState !== 'normal' && windowState !== 'maximized') return
    const maximized = windowState === 'maximized'
    if (!maximized && (width < minWidth || height < minHeight)) {
      const grown = { width: Math.max(width, minWidth), height: Math.max(height, minHeight) }
      await browser.send('Browser.setWindowBounds', { windowId, bounds: grown })
    }
    saveWindowPlace(folder, { x: left, y: top, width, height, maximized })
  }
}
