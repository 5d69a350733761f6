// What a mouse or a finger presses while cards that wait for the founder come and go: only a browser knows what lies there.
import { build } from 'esbuild'
import type { Browser, Page } from 'playwright-core'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { launchPlainBrowser } from '../plain-browser.ts'

const PAGE = `<!doctype html>
<style>
  body { margin: 0 }
  [data-decides] { height: 40px }
  button { width: 100px; height: 30px }
  .list { height: 40px; overflow: auto }
  .drawer { position: fixed; inset: 0 auto auto 0; width: 200px; background: white }
</style>
<main></main>`
const card = (name: string) => `<section data-decides><button id="${name}">Approve</button></section>`

let browser: Browser
let page: Page
let script: string
beforeAll(async () => {
  const built = await build({
    entryPoints: ['src/renderer/lib/moved-buttons.ts'],
    bundle: true,
    write: false,
    format: 'iife',
    globalName: 'presses',
  })
  script = built.outputFiles[0]!.text
  browser = await launchPlainBrowser()
})
afterAll(() => browser?.close())

beforeEach(async () => {
  page = await browser.newPage({ hasTouch: true, viewport: { width: 400, height: 300 } })
  // Time passes only where a test says so, however busy the machine is.
  await page.clock.install({ time: 0 })
  await page.clock.pauseAt(1000)
  await page.setContent(PAGE)
  await page.addScriptTag({ content: script })
  await page.evaluate(`presses.holdMovedPresses()
    heard = []
    document.querySelector('main').onclick = ({ target }) => target.id && heard.push(target.id)`)
  return () => page.close()
})

/** Cards that stay are the same elements afterwards, as React leaves them. */
const show = (html: string) =>
  page.evaluate(to => {
    const main = document.querySelector('main')!
    const known = new Map(
      [...main.querySelectorAll('[data-decides]')].map(one => [one.firstElementChild!.id, one]),
    )
    const next = document.createElement('template')
    next.innerHTML = to
    for (const one of next.content.querySelectorAll('[data-decides]'))
      one.replaceWith(known.get(one.firstElementChild!.id) ?? one)
    main.replaceChildren(next.content)
  }, html)
const pass = (ms: number) => page.clock.runFor(ms)
const heard = () => page.evaluate('heard.splice(0)')
/** In the row of that number. */
const at = (row: number) => [20, row * 40 + 15] as const

const QUEUE = card('plan') + card('ad')

test.each([
  ['something new that pushed it down', card('new') + QUEUE, 'new'],
  ['the next row that moved up', card('ad'), 'ad'],
  ['another version of it', card('plan 2') + card('ad'), 'plan 2'],
  ['a drawer that came over it', `${QUEUE}<aside class="drawer">${card('post')}</aside>`, 'post'],
])('a press just after the queue has moved doesn’t meet %s', async (_, then, name) => {
  await show(QUEUE)
  await page.mouse.move(...at(0))
  await pass(1000)
  await show(then)
  await pass(300)
  await page.mouse.click(...at(0))
  expect(await heard()).toEqual([])
  await pass(600)
  await page.mouse.click(...at(0))
  expect(await heard()).toEqual([name])
})

test('a press doesn’t meet the next card when another window decides right after the pointer has come', async () => {
  await show(QUEUE)
  await page.mouse.move(...at(0))
  await show(card('ad'))
  await page.mouse.click(...at(0))
  expect(await heard()).toEqual([])
  await pass(600)
  await page.mouse.click(...at(0))
  expect(await heard()).toEqual(['ad'])
})

test.each<[string, () => Promise<unknown>]>([
  ['a mouse', () => page.mouse.click(...at(0))],
  ['a finger', () => page.touchscreen.tap(...at(0))],
])('a window at rest doesn’t keep looking, and still holds the press of %s', async (_, press) => {
  await show(QUEUE)
  await page.mouse.move(...at(0))
  await pass(2000)
  await page.evaluate(`looks = 0
    const look = document.elementsFromPoint
    document.elementsFromPoint = (...at) => (looks++, look.apply(document, at))`)
  await pass(60_000)
  expect(await page.evaluate('looks')).toBe(0)
  await show(card('new') + QUEUE)
  await press()
  expect(await heard()).toEqual([])
  await pass(600)
  await press()
  expect(await heard()).toEqual(['new'])
})

const ROOM = card('room 1') + card('room 2')
const DRAWER = `${ROOM}<aside class="drawer">${card('drawer 1')}${card('drawer 2')}</aside>`
const LIST = `<div class="list">${card('first')}${card('second')}${card('third')}</div>${card('answer')}`

test.each([
  ['beside what has moved', QUEUE, card('plan') + card('post'), 0, 'plan'],
  ['where nothing stood', QUEUE, QUEUE + card('new'), 2, 'new'],
  ['beneath which a list goes on', LIST, LIST, 1, 'answer'],
  ['within a list', LIST, LIST, 0, 'first'],
  ['over the buttons of a room', DRAWER, DRAWER, 1, 'drawer 2'],
  ['that lay beneath a closed drawer', DRAWER, ROOM, 1, 'room 2'],
])('a button that stood still is pressed %s', async (_, before, then, row, name) => {
  await show(before)
  await page.mouse.move(...at(row))
  await pass(1000)
  await show(then)
  await page.mouse.click(...at(row))
  // The mouse rests, and presses again.
  await pass(200)
  await page.mouse.click(...at(row))
  expect(await heard()).toEqual([name, name])
  await page.touchscreen.tap(...at(row))
  expect(await heard()).toEqual([name])
})

test('a mouse on its way over other buttons presses where it ends', async () => {
  await show(QUEUE + ROOM)
  for (const row of [0, 1, 3, 2]) {
    await page.mouse.move(...at(row))
    await pass(100)
  }
  await page.mouse.click(...at(2))
  expect(await heard()).toEqual(['room 1'])
})

const event = (name: string) => page.evaluate(type => window.dispatchEvent(new Event(type)), name)

test.each<[string, () => Promise<unknown>]>([
  ['a press', () => page.mouse.click(...at(0))],
  ['a key', () => page.keyboard.press('Escape')],
  ['scrolling', () => event('scroll')],
  ['sizing the window', () => event('resize')],
])('the founder goes on at once after %s', async (_, move) => {
  await show(QUEUE)
  await page.mouse.move(...at(0))
  await pass(1000)
  await move()
  await heard()
  await show(card('ad'))
  await page.mouse.click(...at(0))
  expect(await heard()).toEqual(['ad'])
})

test('whoever presses again while what they sent is still on its way doesn’t send the next one', async () => {
  await show(QUEUE)
  await page.mouse.click(...at(0))
  await pass(3000)
  await show(card('ad'))
  await pass(100)
  await page.mouse.click(...at(0))
  expect(await heard()).toEqual(['plan'])
  await pass(600)
  await page.mouse.click(...at(0))
  expect(await heard()).toEqual(['ad'])
})

test('whoever answers one after another is heard each time', async () => {
  await show(QUEUE + card('post'))
  await page.mouse.move(...at(0))
  await pass(1000)
  for (const rest of [card('ad') + card('post'), card('post'), '']) {
    await page.mouse.click(...at(0))
    await pass(400)
    await show(rest)
    await pass(100)
  }
  expect(await heard()).toEqual(['plan', 'ad', 'post'])
})

test('the keyboard presses what has the focus, wherever that stands', async () => {
  await show(QUEUE)
  await page.mouse.move(...at(0))
  await pass(1000)
  await show(card('ad'))
  await page.locator('#ad').press('Enter')
  expect(await heard()).toEqual(['ad'])
})
