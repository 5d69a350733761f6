/*
 * Checks the colour parser against accepted and refused spellings, then the contrast ratio,
 * blending and size thresholds built on parsed colours.
 */
import { expect, test } from 'vitest'
import { compositeOver, contrastRatio, parseCssColor, requiredContrast } from './color.ts'

test.each([
  [' Transparent ', [0, 0, 0, 0]],
  ['#1af', [17, 170, 255, 1]],
  ['#1AF8', [17, 170, 255, 136 / 255]],
  ['#10203000', [16, 32, 48, 0]],
  ['rgb(1 2 3 / 50%)', [1, 2, 3, 0.5]],
  ['rgba(100%, 2.5, -3, .25)', [255, 2.5, -3, 0.25]],
  ['#12345', null],
  ['#1234567', null],
  ['#123456789', null],
  ['rgb(1 2)', null],
  ['rgb(1 2 x)', null],
  ['red', null],
  ['constructor', null],
  ['oklch(1 0 0)', null],
])('%s', (text, channels) => {
  // A refused text stays null through the && and is compared with null directly. 'constructor'
  // guards against finding inherited object properties among the named colours.
  const color = parseCssColor(text)
  expect(color && [color.r, color.g, color.b, color.a]).toEqual(channels)
})

test('contrast as WCAG measures it', () => {
  const [white, black] = [parseCssColor('white')!, parseCssColor('black')!]
  expect(contrastRatio(black, white)).toBeCloseTo(21, 5)
  expect(contrastRatio(white, parseCssColor('#767676')!)).toBeCloseTo(4.54, 2)
  // The lower layer contributes 0.5 × 0.5 = 0.25, so opacity is 0.75 and each channel is 255 ×
  // 0.25 / 0.75 = 85.
  expect(compositeOver({ ...black, a: 0.5 }, { ...white, a: 0.5 })).toEqual({ r: 85, g: 85, b: 85, a: 0.75 })
  expect([requiredContrast(24, 400), requiredContrast(18.66, 700), requiredContrast(18.66, 600)]).toEqual([
    3, 3, 4.5,
  ])
})
