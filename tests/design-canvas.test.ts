// The canvas as a founder's hands meet it: the built application in a real browser, with a project on disk.
import { readFileSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { openDesign } from './open-design.ts'

let design: Awaited<ReturnType<typeof openDesign>>
let page: Page
let tree: string

beforeAll(async () => {
  design = await openDesign({ home: 'home', inbox: 'inbox', profile: 'profile' })
  ;({ page, tree } = design)
  await document().getByText('Inbox (300)').waitFor()
})
// The question mark covers an opening that failed and left nothing to close.
afterAll(() => design?.close())

const figure = (name: string) => page.getByRole('figure', { name, exact: true })
const boxOf = async (name: string) => (await figure(name).boundingBox())!
/**
 * Takes the last such frame, because the old and the new one stand side by side while a changed
 * file is swapped in. The name hides the global `document` in this module, but not inside the
 * strings that are evaluated in the page.
 */
const document = () => page.frameLocator('iframe[title=Page]').last()

/**
 * Browsers report a touchpad pinch as a wheel event with Control held, so this stands for both
 * gestures.
 */
async function zoom(deltaY: number) {
  await page.keyboard.down('Control')
  await page.mouse.wheel(0, deltaY)
  await page.keyboard.up('Control')
}

test('a zoom holds the point under the pointer, and the page stays beneath its names', async () => {
  const before = await boxOf('Inbox')
  // A third of the height lies off the middle of the screen, so a zoom about that middle would
  // show in the vertical check. Whole pixels keep the sums below true to the pointer's place.
  const [x, y] = [Math.round(before.x + before.width / 2), Math.round(before.y + before.height / 3)]
  await page.mouse.move(x, y)
  await zoom(-60)
  // The scale grows exponentially with the wheel: a delta of -60 gives e^0.6, about 1.82 times the
  // width.
  await expect.poll(async () => (await boxOf('Inbox')).width / before.width).toBeCloseTo(Math.exp(0.6), 2)
  const after = await boxOf('Inbox')
  // The pointer must sit at the same share of the box before and after, here about 0.5 across and
  // 0.33 down.
  expect((x - after.x) / after.width).toBeCloseTo((x - before.x) / before.width, 2)
  expect((y - after.y) / after.height).toBeCloseTo((y - before.y) / before.height, 2)
  const heading = document().getByText('Inbox (300)')
  // The heading is measured inside the frame and the box on the board, so agreement to within half
  // a pixel shows that the two layers moved together.
  await expect.poll(async () => (await heading.boundingBox())?.x).toBeCloseTo(after.x, 0)
  await expect.poll(async () => (await heading.boundingBox())?.width).toBeCloseTo(after.width, 0)
})

test('a screen that is worked in scrolls by itself, and Escape gives the board back', async () => {
  const { x, y, width, height } = await boxOf('Inbox')
  await page.mouse.click(x + width / 2, y + height / 2)
  const ring = page.locator('[data-active]')
  await ring.waitFor()
  // The `$` keeps out messages 10, 11 and so on, whose text starts the same way.
  const first = document().getByText(/Message number 1$/)
  const before = (await first.boundingBox())!.y
  await page.mouse.wheel(0, 100)
  // A row that no longer has a box counts as -1000, since it too has been scrolled away.
  await expect.poll(async () => (await first.boundingBox())?.y ?? -1000).toBeLessThan(before)
  // The wheel moved the content and left the board where it was.
  expect((await boxOf('Inbox')).y).toBe(y)

  // Outside the live screen the page hands the drag to the board.
  const beside = [x + width + 4, y + height / 2] as const
  await page.mouse.move(...beside)
  await page.mouse.down()
  await page.mouse.move(beside[0] + 40, beside[1] + 10, { steps: 4 })
  await page.mouse.up()
  await expect.poll(async () => (await boxOf('Inbox')).x).toBeCloseTo(x + 40, 0)

  // The board has moved 40 pixels to the right, so the click follows it.
  await page.mouse.click(x + 40 + width / 2, y + height / 2)
  await page.keyboard.press('Escape')
  await ring.waitFor({ state: 'detached' })
})

test('a changed file shows without the page ever being gone', async () => {
  const file = path.join(tree, 'screens/inbox.tsx')
  // Starts watching before the file changes and is awaited only later. It looks once per animation
  // frame and settles with "gone" as soon as no frame is fully opaque, or with "replaced" when the
  // first frame has left while another one shows.
  const became = page.evaluate(`new Promise(done => {
    const frames = () => [...document.querySelectorAll('iframe[title=Page]')]
    const [before] = frames()
    const look = () => {
      const now = frames()
      if (!now.some(frame => getComputedStyle(frame).opacity === '1')) return done('gone')
      if (!now.includes(before)) return done('replaced')
      requestAnimationFrame(look)
    }
    look()
  })`)
  const { x, y, width, height } = await boxOf('Inbox')
  const ring = page.locator('[data-active]')
  // The first press makes the screen live, the second one is the screen's own and gives it the keys.
  await page.mouse.click(x + width / 2, y + height / 2)
  await ring.waitFor()
  await page.mouse.click(x + width / 2, y + height / 2)
  writeFileSync(file, readFileSync(file, 'utf8').replace('Inbox (300)', 'Letters (300)'))
  expect(await became).toBe('replaced')
  await document().getByText('Letters (300)').waitFor()

  // The keys belonged to a document that has since been replaced, so this also shows that Escape
  // still gets through after the swap.
  await page.keyboard.press('Escape')
  await ring.waitFor({ state: 'detached' })
  await page.keyboard.press('ArrowRight')
  // The arrow moves the view to the right, so the screen itself goes 60 pixels to the left.
  await expect.poll(async () => (await boxOf('Inbox')).x).toBeCloseTo(x - 60, 0)
})

test('a pinch over the toolbar zooms the board, not the window', async () => {
  const { width } = await boxOf('Inbox')
  await page.getByRole('button', { name: 'Fit all' }).hover()
  await zoom(-20)
  // A delta of -20 gives e^0.2, about 1.22 times the width.
  await expect.poll(async () => (await boxOf('Inbox')).width / width).toBeCloseTo(Math.exp(0.2), 2)
})

// A script is ended after seconds of its own work, which are many on a busy machine.
const HANGS = { timeout: 300_000 }
test('a screen that hangs takes no other with it, and shows again once it is repaired', HANGS, async () => {
  const file = path.join(tree, 'screens/profile.tsx')
  const whole = readFileSync(file, 'utf8')
  // No loop of the screen's source, which would be ended at once.
  writeFileSync(file, `export default function Profile() { eval('for (;;) {}'); return null }`)
  await expect
    .poll(() => figure('Profile').getByRole('alert').allTextContents(), { timeout: 240_000 })
    .toEqual([expect.stringContaining('never finished drawing')])
  // The neighbour is looked for in a frame of its own, titled Inbox; after the repair the shared
  // frame titled Page has to show it again. "Letters" was written by an earlier test, so this one
  // depends on that test having run.
  await page.frameLocator('iframe[title=Inbox]').last().getByText('Letters (300)').waitFor()
  writeFileSync(file, whole)
  await document().getByText('Letters (300)').waitFor()
})
