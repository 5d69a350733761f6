import { type Browser, chromium, type Page } from 'playwright-core'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import type { DesktopWindow } from './platform.ts'
import { freePort, html, openTestApplication, type TestApplication } from './testing.ts'

let application: TestApplication
let window: DesktopWindow
let developer: Browser
let page: Page
const chosen: string[] = []
const choose = (name: string) => () => void chosen.push(name)

beforeAll(async () => {
  process.env.QUORVANE_DEBUG_PORT = String(await freePort())
  application = await openTestApplication({
    app: () => html('<input id="text" value="hello"><iframe src="quorvane-studio://set-1/a"></iframe>'),
    studio: () => html('<input id="inner">'),
  })
  application.platform.menu.install([
    {
      label: 'File',
      submenu: [
        { label: 'New Initiative', accelerator: 'CmdOrCtrl+N', click: choose('new') },
        { label: 'New Discussion', accelerator: 'CmdOrCtrl+Shift+N', click: choose('discussion') },
        { separator: true },
        { label: 'Settings…', accelerator: 'CmdOrCtrl+,', click: choose('settings') },
      ],
    },
    { role: 'editMenu' },
    { label: 'View', submenu: [{ role: 'zoomIn' }, { role: 'resetZoom' }] },
  ])
  window = application.window()
  await window.load('quorvane-app://app/index.html')
  developer = await chromium.connectOverCDP(`http://127.0.0.1:${process.env.QUORVANE_DEBUG_PORT}`)
  page = developer.contexts()[0]!.pages()[0]!
})
beforeEach(() => {
  chosen.length = 0
})
afterAll(async () => {
  await developer?.close()
  await application.close()
})

test('shortcuts reach their commands, also from inside a studio document', async () => {
  await page.locator('#text').focus()
  await page.keyboard.press('Control+n')
  await page.keyboard.press('Control+Shift+N')
  await page.keyboard.press('Control+,')
  await expect.poll(() => chosen).toEqual(['new', 'discussion', 'settings'])
  await page.frameLocator('iframe').locator('#inner').focus()
  await page.keyboard.press('Control+n')
  await expect.poll(() => chosen).toEqual(['new', 'discussion', 'settings', 'new'])
})

test('a page can press no shortcut by itself', async () => {
  await window.runScript(`dispatchEvent(new KeyboardEvent('keydown', { key: 'n', ctrlKey: true }))`)
  await page.keyboard.press('Control+,')
  await expect.poll(() => chosen).toEqual(['settings'])
})

const faceShown = () => window.runScript(`document.documentElement.children.length > 2`)

async function openMenu(key: 'Alt' | 'F10') {
  await page.keyboard.press(key)
  await expect.poll(faceShown).toBe(true)
}

test('Alt shows the menu, and the page gets its focus back', async () => {
  await page.locator('#text').focus()
  await openMenu('Alt')
  expect(await window.runScript(`document.documentElement.lastElementChild.shadowRoot`)).toBeNull()
  await page.keyboard.press('ArrowDown')
  await page.keyboard.press('Enter')
  await expect.poll(() => chosen).toEqual(['discussion'])
  expect(await window.runScript(`document.activeElement.id`)).toBe('text')
  expect(await faceShown()).toBe(false)
})

test('editing and zoom commands work from the menu', async () => {
  await window.runScript(`text.select()`)
  await openMenu('F10')
  for (const key of ['ArrowRight', 'c', 'Enter']) await page.keyboard.press(key)
  await expect.poll(() => window.runScript(`text.value`)).toBe('')
  await openMenu('F10')
  for (const key of ['ArrowLeft', 'Enter']) await page.keyboard.press(key)
  await expect.poll(() => window.runScript(`devicePixelRatio > 1`)).toBe(true)
})

test('a message stands in its window and gives the button that was pressed', async () => {
  const answer = application.platform.dialogs.message({
    kind: 'warning',
    message: 'Stop the running work?',
    buttons: ['Keep working', 'Stop'],
    window,
  })
  await expect.poll(faceShown).toBe(true)
  await page.keyboard.press('Tab')
  await page.keyboard.press('Enter')
  expect(await answer).toBe(1)
})

test('text goes to the clipboard', async () => {
  await application.platform.system.copyText('Quorvane 1.2.3 — ä')
  expect(await window.runScript(`navigator.clipboard.readText()`)).toBe('Quorvane 1.2.3 — ä')
})
