/*
 * Drives the camera and the press without a board: fake timers stand in for the clock, and spies
 * take the place of the painter and the owner of the zoom. Gestures change the camera's view at
 * once, while painting waits for a frame and a wheel zoom is committed only after a rest. The
 * tests therefore step the clock between calls and compare the view, the paints and the commits.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { Camera } from './camera.ts'
import { Press } from './press.ts'

beforeEach(() => {
  vi.useFakeTimers()
})
afterEach(() => {
  vi.useRealTimers()
})

const LAYOUT = { width: 1000, height: 500 }
/**
 * With the default size the layout of 1000 by 500 fits at scale 1, centred: (1096 - 1000) / 2 = 48
 * and (612 - 500) / 2 = 56.
 */
function open(size: { width: number; height: number } | null = { width: 1096, height: 612 }) {
  const paint = vi.fn()
  const commit = vi.fn()
  const camera = new Camera(0.5, { size: () => size, paint, commit })
  return { camera, paint, commit, press: new Press(camera, () => {}) }
}
/**
 * Half a turn scales by exp(10 / 200) = exp(0.05), so a whole one scales by exp(0.1).
 */
const zoom = { deltaX: 0, deltaY: -10, shiftKey: false, zooms: true }

test('starts fitted and says so, whatever zoom it was given', () => {
  const { camera, commit } = open()
  camera.refit(LAYOUT)
  expect(camera.view).toEqual({ x: 48, y: 56, scale: 1 })
  expect(commit.mock.calls).toEqual([[1]])
})

test('does nothing without a size', () => {
  const { camera, commit } = open({ width: 0, height: 10 })
  camera.fit(LAYOUT)
  expect(commit).not.toHaveBeenCalled()
  expect(camera.view).toEqual({ x: 0, y: 0, scale: 0.5 })
})

test('a whole zoom reaches its owner once, after it has settled', () => {
  const { camera, commit } = open()
  // Each turn restarts the rest of 120 ms. The last comes at 180 ms and the loop ends at 200, so
  // the commit falls due at 300.
  for (let turn = 0; turn < 10; turn++) {
    camera.wheel(zoom, 100, 100)
    vi.advanceTimersByTime(20)
  }
  expect(commit).not.toHaveBeenCalled()
  vi.advanceTimersByTime(100)
  expect(commit.mock.calls).toEqual([[camera.view.scale]])
  const { view } = camera
  // The owner's echo equals the committed scale, so even the view object stays the same.
  camera.receive(view.scale)
  expect(camera.view).toBe(view)
})

test('a zoom settles whole where no frame was displayed meanwhile', () => {
  // The frame callback never runs, so the second half is still waiting when the zoom settles and
  // must be added before the commit.
  const frames = vi.spyOn(window, 'requestAnimationFrame').mockReturnValue(1)
  const { camera, commit } = open()
  camera.wheel(zoom, 100, 100)
  vi.advanceTimersByTime(120)
  expect(commit.mock.calls).toEqual([[expect.closeTo(0.5 * Math.exp(0.1))]])
  frames.mockRestore()
})

test('each turn of a zoom moves two frames, and ends where it should', () => {
  const { camera, paint } = open()
  camera.wheel(zoom, 100, 100)
  camera.wheel(zoom, 100, 100)
  vi.advanceTimersByTime(100)
  // The second turn first takes in the waiting half of the first: 0.05 + 0.05 + 0.05 makes 0.15
  // for the first frame, and the last half brings 0.2 in the next.
  const scales = paint.mock.calls.map(([view]) => view.scale / 0.5)
  expect(scales).toEqual([expect.closeTo(Math.exp(0.15)), expect.closeTo(Math.exp(0.2))])

  camera.wheel(zoom, 100, 100)
  // Fitting drops the waiting half, which would otherwise zoom the fitted board one frame later.
  camera.fit(LAYOUT)
  vi.advanceTimersByTime(100)
  expect(camera.view.scale).toBe(1)
})

test('many moves within one displayed frame are one paint, of the last', () => {
  const { camera, paint } = open()
  for (let step = 0; step < 5; step++) camera.pan(10, 0)
  vi.advanceTimersByTime(20)
  expect(paint.mock.calls).toEqual([[{ x: -50, y: 0, scale: 0.5 }]])
})

test("its owner's choice zooms around the middle, within the bounds", () => {
  const { camera } = open({ width: 200, height: 100 })
  // 5 is held to 2, four times the scale of 0.5. Around the middle (100, 50) that gives 100 - 100
  // * 4 = -300 and 50 - 50 * 4 = -150.
  camera.receive(5)
  expect(camera.view).toEqual({ x: -300, y: -150, scale: 2 })
})

// Shift turns a vertical wheel sideways. Where the wheel already reports a sideways delta, that
// one counts and the vertical is dropped.
test.each([
  [
    { deltaX: 0, deltaY: 30, shiftKey: true },
    { x: -30, y: 0 },
  ],
  [
    { deltaX: 5, deltaY: 30, shiftKey: true },
    { x: -5, y: 0 },
  ],
  [
    { deltaX: 5, deltaY: 30, shiftKey: false },
    { x: -5, y: -30 },
  ],
])('a wheel of %j pans to %j', (wheel, expected) => {
  const { camera } = open()
  camera.wheel({ ...wheel, zooms: false }, 0, 0)
  expect(camera.view).toMatchObject(expected)
})

test('a resize refits until the founder takes the view over', () => {
  const { camera } = open()
  camera.refit(LAYOUT)
  camera.wheel({ ...zoom, zooms: false }, 0, 0)
  const { view } = camera
  camera.refit({ width: 10, height: 10 })
  expect(camera.view).toBe(view)
  // An explicit fit turns refitting on again, so the next refit changes the scale.
  camera.fit(LAYOUT)
  camera.refit({ width: 1096, height: 612 })
  expect(camera.view.scale).toBeLessThan(1)
})

const at = (screenX: number, screenY: number, pointerId = 1) => ({ pointerId, screenX, screenY })

test('three pixels are still a click; four are a drag, one to one', () => {
  const { camera, press } = open()
  press.begin(at(10, 10), 'screen-a')
  press.move(at(13, 10))
  // Another pointer's release gets null and leaves the press in place for its own.
  expect(press.end(2)).toBeNull()
  expect(press.end(1)).toEqual({ target: 'screen-a' })

  press.begin(at(10, 10), 'screen-a')
  press.move(at(99, 99, 2))
  press.move(at(14, 10))
  press.move(at(60, 0))
  // Measured from where the press began, so the first four pixels count too, and the scale of 0.5
  // plays no part.
  expect(camera.view).toEqual({ x: 50, y: -10, scale: 0.5 })
  expect(press.end(1)).toBeNull()
  expect(press.dragged).toBe(true)
})
