import { expect, test } from 'vitest'
import { boardPoint, type CanvasView, fitView, viewTransform, zoomAround, zoomTo } from './view.ts'

const VIEW: CanvasView = { x: 30, y: -40, scale: 0.5 }

test.each([
  [1000, 500, 1096, 612, { x: 48, y: 56, scale: 1 }],
  [1000, 500, 596, 362, { x: 48, y: 56, scale: 0.5 }],
  [100, 100, 1100, 700, { x: 500, y: 300, scale: 1 }],
  [1000, 1000, 80, 80, { x: 15, y: 15, scale: 0.05 }],
])('fits a board of %i × %i into %i × %i', (width, height, wide, high, expected) =>
  expect(fitView({ width: wide, height: high }, { width, height })).toEqual(expected),
)

test.each([0.01, 0.5, 1.7, 100])('a zoom by %f holds the point under the pointer', factor => {
  const after = zoomAround(VIEW, 200, 100, factor)
  const [was, is] = [boardPoint(VIEW, 200, 100), boardPoint(after, 200, 100)]
  expect(is.x).toBeCloseTo(was.x)
  expect(is.y).toBeCloseTo(was.y)
})

test.each([
  [2, 1.5],
  [0.05, 0.5],
])('at the bound %f the view stands still', (scale, factor) =>
  expect(zoomAround({ ...VIEW, scale }, 9, 9, factor)).toEqual({ ...VIEW, scale }),
)

test('zooms to a scale within the bounds, and is written as a transform', () => {
  expect(zoomTo(VIEW, 0, 0, 5).scale).toBe(2)
  expect(viewTransform(VIEW)).toBe('translate(30px, -40px) scale(0.5)')
})
