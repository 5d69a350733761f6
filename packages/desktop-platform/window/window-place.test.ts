import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import os from 'node:os'
import path from 'node:path'
import { afterEach, beforeEach, describe, expect, test } from 'vitest'
import type { DevToolsSession } from '../browser/devtools.ts'
import { Signal } from '../signals.ts'
import { type Area, keepWindowPlace, readWindowPlace, saveWindowPlace } from './window-place.ts'

let folder: string
beforeEach(() => {
  folder = mkdtempSync(path.join(os.tmpdir(), 'quorvane-place-'))
})
afterEach(() => rmSync(folder, { recursive: true }))

test('a place is found again', () => {
  const place = { x: -20, y: 30, width: 1400, height: 900, maximized: false }
  saveWindowPlace(folder, place)
  expect(readWindowPlace(folder)).toEqual(place)
})

test.each(['', 'null', '{"x":1}', '{"x":0,"y":0,"width":10,"height":900,"maximized":false}'])(
  'a damaged place is no place: %s',
  text => {
    writeFileSync(path.join(folder, 'window-place.json'), text)
    expect(readWindowPlace(folder)).toBeUndefined()
  },
)

describe('a window on a screen', () => {
  const laptop = { left: 0, top: 0, width: 1280, height: 672 }
  const monitor = { left: 1280, top: 0, width: 1920, height: 1040 }

  /** Where the window stands in the end, as a browser reports it; what it is told comes true. */
  async function settle(opened: Area, room: Area, changes: Area[] = []) {
    let bounds = opened
    const browser = {
      async send(method: string, told: { bounds: Partial<Area> }) {
        if (method === 'Browser.setWindowBounds') bounds = { ...bounds, ...told.bounds }
        return { windowId: 1, bounds: { ...bounds, windowState: 'normal' } }
      },
    } as unknown as DevToolsSession
    const changed = new Signal<[Area]>()
    keepWindowPlace(folder, browser, 'page', { minWidth: 1240, minHeight: 720 }, changed)
    for (const change of [opened, ...changes]) {
      bounds = change
      rmSync(path.join(folder, 'window-place.json'), { force: true })
      changed.emit(room)
      await expect.poll(() => readWindowPlace(folder)).toBeDefined()
    }
    return bounds
  }

  const fits = { left: 1300, top: 10, width: 1440, height: 900 }
  test.each([
    ['stays where it was left', fits, monitor, fits],
    ['is cut to a smaller one', { ...fits, left: 0, top: 0 }, laptop, laptop],
    [
      'comes back from one that is gone',
      { ...fits, width: 1240, height: 650 },
      laptop,
      { left: 40, top: 10, width: 1240, height: 650 },
    ],
    [
      'isn’t moved for its unseen edges',
      { left: -8, top: 0, width: 1296, height: 680 },
      laptop,
      { left: -8, top: 0, width: 1296, height: 680 },
    ],
    ['grows to what it takes to work in', { ...fits, height: 600 }, monitor, { ...fits, height: 720 }],
    [
      'doesn’t grow beyond its lower edge',
      { left: 1, top: 20, width: 1278, height: 652 },
      laptop,
      { left: 1, top: 20, width: 1278, height: 652 },
    ],
  ])('%s', async (_, opened, room, expected) => {
    expect(await settle(opened, room)).toEqual(expected)
  })

  test('may later reach over two screens', async () => {
    const wide = { left: 0, top: 0, width: 2800, height: 900 }
    expect(await settle(fits, monitor, [wide])).toEqual(wide)
  })
})
