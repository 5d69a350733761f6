import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import os from 'node:os'
import path from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { readWindowPlace, saveWindowPlace } from './window-place.ts'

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
