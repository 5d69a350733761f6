/*
 * Checks the two sides of the messages a framed document sends to the canvas: the guards that
 * recognise them, and the script that is written into a screen's document to send them. A table
 * feeds accepted and rejected values to the guards. The later tests build documents from strings,
 * then run the extracted script against a real iframe window and pass what it posted back to the
 * same guards, so sender and receiver can't drift apart unnoticed.
 */
import { describe, expect, test } from 'vitest'
import {
  isCanvasEscapeIntent,
  isCanvasWheelIntent,
  isElementSelectedIntent,
  isPagePointerIntent,
  isPageReady,
  isPageWheelIntent,
} from './messages.ts'
import { canvasGestureDocument, containPreviewScroll } from './screen-document.ts'

/**
 * The fields both wheel messages share. Each row below spreads a valid message and spoils one
 * field, so a false answer has one cause.
 */
const wheel = { deltaX: 0, deltaY: 3, clientX: 1, clientY: 2, ctrlKey: true, shiftKey: false }
const screenWheel = { type: 'quorvane:canvas-wheel', bridgeId: 'a', ...wheel }
const pointer = {
  type: 'quorvane:page-pointer',
  kind: 'pointerdown',
  ...{ pointerId: 1, button: 0, buttons: 1, clientX: 0, clientY: 0, screenX: 0, screenY: 0 },
}
const pick = { type: 'quorvane:element-selected', screenId: 'a', src: null, tag: 'p', label: 'Hi' }
const ready = (screens: unknown) => ({ type: 'quorvane:page-ready', screens })

// The first flag is the expected answer. A NaN delta and a ctrlKey given as text must fail, an
// empty report of screens passes, and an error without its message spoils the whole report.
test.each<[boolean, (value: unknown) => boolean, unknown]>([
  [true, value => isCanvasWheelIntent(value, 'a'), screenWheel],
  [false, value => isCanvasWheelIntent(value, 'b'), screenWheel],
  [false, value => isCanvasWheelIntent(value, 'a'), { ...screenWheel, ctrlKey: 'true' }],
  [false, value => isCanvasWheelIntent(value, 'a'), { ...screenWheel, deltaY: Number.NaN }],
  [true, value => isCanvasEscapeIntent(value, 'a'), { type: 'quorvane:canvas-escape', bridgeId: 'a' }],
  [false, value => isCanvasEscapeIntent(value, 'a'), { type: 'quorvane:canvas-escape', bridgeId: null }],
  [true, isPageWheelIntent, { ...wheel, type: 'quorvane:page-wheel', ctrlKey: false }],
  [false, isPageWheelIntent, screenWheel],
  [true, isPagePointerIntent, pointer],
  [false, isPagePointerIntent, { ...pointer, kind: 'click' }],
  [false, isPagePointerIntent, { ...pointer, screenX: undefined }],
  [true, isPageReady, ready({})],
  [true, isPageReady, ready({ a: { state: 'error', message: '' }, b: { state: 'rendered' } })],
  [false, isPageReady, ready({ a: { state: 'error' } })],
  [false, isPageReady, ready(null)],
  [true, isElementSelectedIntent, pick],
  [false, isElementSelectedIntent, { ...pick, src: undefined }],
  [false, isElementSelectedIntent, null],
])('answers %s of %s for %j', (expected, recognises, value) => expect(recognises(value)).toBe(expected))

describe('a screen for the canvas', () => {
  // Upper-case tags must be found and left as written. With no head or body to stand before, the
  // additions go to the end, the style ahead of the script.
  test.each([
    ['<HEAD></HEAD><BODY>x</BODY>', /<style[^>]+>[^<]+<\/style><\/HEAD>/, /<\/script><\/BODY>$/],
    ['x', /^x<style/, /<\/script>$/],
  ])('keeps %s in one piece', (document, style, script) => {
    expect(containPreviewScroll(document)).toMatch(style)
    expect(canvasGestureDocument(document, 'a')).toMatch(script)
  })

  test('reports its zooms and unhandled Escapes under any id, and scrolls by itself', async () => {
    // An id with everything that could break the script: a closing tag that would end it early, a
    // replacement pattern, and a quote.
    const id = '</script>$&"'
    const frame = document.body.appendChild(document.createElement('iframe'))
    const page = frame.contentWindow as Window & typeof globalThis
    const told: unknown[] = []
    page.parent.postMessage = ((message: unknown) => told.push(message)) as typeof page.postMessage
    const written = canvasGestureDocument('<p>Text</p>', id)
    const script = written.slice(written.indexOf('<script>') + 8, written.lastIndexOf('</script>'))
    expect(script).not.toContain('</script>')
    const run = new Function('window', 'parent', 'addEventListener', 'document', script)
    const listen = page.addEventListener.bind(page)
    // Run twice, because the second run must stop at the flag on the window; otherwise each event
    // would be reported twice.
    for (const _ of [1, 2]) run(page, page.parent, listen, page.document)

    const turn = (init: WheelEventInit) => {
      const event = new page.WheelEvent('wheel', { cancelable: true, deltaY: 5, ...init })
      page.dispatchEvent(event)
      return event.defaultPrevented
    }
    // A plain turn stays with the screen. One with the meta key is a zoom, so its default is
    // prevented and it is reported.
    expect([turn({}), turn({ metaKey: true })]).toEqual([false, true])
    const handled = new page.KeyboardEvent('keydown', { key: 'Escape', cancelable: true })
    handled.preventDefault()
    page.dispatchEvent(handled)
    page.dispatchEvent(new page.KeyboardEvent('keydown', { key: 'Escape' }))
    // One zoom and one Escape: the plain turn and the Escape already handled inside the document
    // left no message.
    expect(told).toHaveLength(2)
    expect(isCanvasWheelIntent(told[0], id)).toBe(true)
    expect(isCanvasEscapeIntent(told[1], id)).toBe(true)
    frame.remove()
  })
})
