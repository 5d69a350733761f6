// The frame by keyboard alone.
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { goTo, heading, type Sample, startSample } from './sample-window.ts'

let sample: Sample
beforeAll(async () => {
  sample = await startSample()
})
afterAll(() => sample?.close())

/** Faster than any hand, a test may press the keys before the new shell listens: then it presses again. */
async function goByPalette(page: Page, screen: string) {
  const field = page.getByRole('combobox', { name: 'Go to a screen or Initiative' })
  await expect
    .poll(async () => {
      if (!(await field.isVisible())) await page.keyboard.press('Control+k')
      return field.isVisible()
    })
    .toBe(true)
  await page.keyboard.type(screen)
  await page.keyboard.press('Enter')
}

test('the shell works without a mouse, and gives the focus back', async () => {
  const { page } = await sample.open()
  // Until a closed dialog has given it back, the body has the focus, and holds the words of every control.
  const focused = () =>
    page.evaluate(() => {
      const control = document.activeElement === document.body ? null : document.activeElement
      return control?.getAttribute('aria-label') ?? control?.textContent ?? ''
    })
  await page.keyboard.press('Tab')
  expect(await focused()).toContain('Tidewater')
  await page.keyboard.press('Tab')
  await page.keyboard.press('Enter')
  await page.getByRole('combobox').waitFor()
  await page.keyboard.press('Escape')
  await expect.poll(focused).toContain('Go to a screen')
  await page.keyboard.press('Tab')
  await page.keyboard.press('Enter')
  await page.getByRole('dialog', { name: 'Notifications' }).waitFor()
  await page.keyboard.press('Escape')
  await expect.poll(focused).toMatch(/^Notifications/)
  await page.keyboard.press('Tab')
  expect(await focused()).toContain('Maren Holt')
  await page.keyboard.press('Tab')
  await page.keyboard.press('ArrowDown')
  await page.keyboard.press('Enter')
  await heading(page, 'Decisions')
  // A screen that takes the focused control with it leaves the keyboard's place to the next.
  await goByPalette(page, 'settings')
  await page.getByRole('switch', { name: 'Video' }).focus()
  await goByPalette(page, 'initiatives')
  await heading(page, 'Initiatives')
  await expect.poll(() => page.evaluate(() => document.activeElement?.localName)).toBe('main')
  await page.keyboard.press('Tab')
  expect(await focused()).toContain('New initiative')
  // The menu's own shortcut may ask for it as well, and a hurried founder twice: one step back leads home.
  await page.keyboard.press('Control+i')
  await heading(page, 'Decisions')
  await page.keyboard.press('Control+i')
  await page.goBack()
  await heading(page, 'Initiatives')
  // Another workspace brings a whole new frame.
  await page.keyboard.press('Control+2')
  await heading(page, 'CIC')
  await expect.poll(() => page.evaluate(() => document.activeElement?.localName)).toBe('main')
})

test('going back stands on the row that led away, however one goes', async () => {
  const { page } = await sample.open({ viewport: { width: 1000, height: 500 } })
  await goByPalette(page, 'initiatives')
  await heading(page, 'Initiatives')
  const rows = page.getByRole('list', { name: 'Initiatives' }).getByRole('link')
  const place = () => rows.nth(7).evaluate(row => row.getBoundingClientRect().top)
  const isBack = () => rows.nth(7).evaluate(row => row === document.activeElement)
  await rows.first().focus()
  for (let row = 0; row < 7; row++) await page.keyboard.press('ArrowDown')
  const before = await place()
  expect(await page.evaluate(() => document.querySelector('main')!.scrollTop)).toBeGreaterThan(0)
  for (const leave of [
    () => page.goBack(),
    () => page.getByRole('link', { name: 'Back to initiatives' }).press('Enter'),
  ]) {
    await page.keyboard.press('Enter')
    await page.getByRole('link', { name: 'Back to initiatives' }).waitFor()
    await leave()
    await expect.poll(isBack).toBe(true)
    expect(Math.abs((await place()) - before)).toBeLessThan(20)
  }
})

test.each([560, 400])('a window of %i pixels shows in the rail where one is', async height => {
  const { page } = await sample.open({ viewport: { width: 1240, height } })
  const entry = page.getByRole('navigation', { name: 'Screens' }).locator('[aria-current=page]')
  const shown = () =>
    entry.evaluate(async link => {
      const [seen] = await new Promise<IntersectionObserverEntry[]>(done =>
        new IntersectionObserver(done).observe(link),
      )
      return [link.getAttribute('href'), Math.round(seen!.intersectionRatio * 10)]
    })
  for (const route of ['/company', '/']) {
    await goTo(page, route)
    await expect.poll(shown).toEqual([`#${route}`, 10])
  }
})

test('the hand stays in the text that it writes', async () => {
  const { page } = await sample.open()
  const focused = () =>
    page.evaluate(() => {
      const field = document.activeElement as HTMLInputElement
      return field.labels?.[0]?.textContent ?? field.localName
    })
  await goTo(page, '/company')
  await page.getByRole('button', { name: 'New document in Books' }).focus()
  await page.keyboard.press('Enter')
  await page.keyboard.press('Enter')
  await expect.poll(focused).toBe('Document title')
  expect(await page.getByRole('button', { name: /^Untitled draft/ }).count()).toBe(1)

  // Its fields rest while it is saved.
  await goTo(page, '/video')
  await page.getByRole('button', { name: 'Manual project' }).press('Enter')
  await page.route('**/trpc/createVideoProject*', route => route.abort())
  await page.keyboard.type('Harbour')
  await page.keyboard.press('Enter')
  await page.getByRole('alert').waitFor()
  await expect.poll(focused).toBe('Project name')
})

test('a chosen mode is there before the application starts', async () => {
  const { page } = await sample.open({ colorScheme: 'light' })
  await page.evaluate(() => localStorage.setItem('qv-theme', 'dark'))
  await page.route('**/assets/*.js', () => {})
  await page.reload({ waitUntil: 'commit' })
  const ground = () => page.evaluate(() => getComputedStyle(document.documentElement).backgroundColor)
  await expect.poll(ground).toBe('rgb(26, 24, 22)')
})
