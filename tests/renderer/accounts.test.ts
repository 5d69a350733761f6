// What one company or account sees is never shown under the name of another, not even for a frame.
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { SAMPLE_FOUNDER } from '../../packages/api-server/sample/sample-founder.ts'
import { connect } from '../../packages/api-server/testing/test-server.ts'
import { filesKept, goTo, heading, type Sample, startSample } from './sample-window.ts'

let sample: Sample
beforeAll(async () => {
  sample = await startSample()
})
afterAll(() => sample?.close())

/** Keeps the page's text as it stands when each frame is drawn. */
const recordFrames = (page: Page) =>
  page.evaluate(() => {
    const frames: string[] = []
    Object.assign(window, { frames_: frames })
    const record = () => {
      if (frames.at(-1) !== document.body.textContent) frames.push(document.body.textContent)
      requestAnimationFrame(record)
    }
    record()
  })
const recordedFrames = (page: Page) =>
  page.evaluate(() => (window as unknown as { frames_: string[] }).frames_)

test('a switch of workspace never shows one company under the name of another', async () => {
  const { page } = await sample.open()
  await page.getByText('Season opening').first().waitFor()
  await goTo(page, '/initiatives')
  await heading(page, 'Initiatives')
  await recordFrames(page)
  await page.keyboard.press('Control+2')
  await heading(page, 'CIC')
  await page.waitForLoadState('networkidle')
  const after = (await recordedFrames(page)).filter(text => text.includes('Holt & Daughters'))
  expect(after.length).toBeGreaterThan(0)
  expect(after.filter(text => text.includes('Season opening'))).toEqual([])
  expect(await page.evaluate(() => location.hash)).toBe('#/')
})

test('another account finds nothing of the first, and starts at its own first screen', async () => {
  // A session of its own, because it ends here.
  const page = await sample.browser.newPage()
  await sample.signIn(page)
  await goTo(page, '/settings/general')
  await page.getByRole('main').getByRole('button', { name: 'Sign out' }).press('Enter')
  await page.getByLabel('Email').waitFor()
  await recordFrames(page)
  await sample.enter(page, 'newcomer@example.com')
  await heading(page, 'New workspace')
  expect((await recordedFrames(page)).filter(text => text.includes('Tidewater'))).toEqual([])
  await page.keyboard.type('Newcomers')
  await page.keyboard.press('Enter')
  await heading(page, 'Set up Newcomers')

  // Even where everything else is locked there is a way out.
  await page.getByRole('button', { name: 'newcomer@example.com' }).click()
  await page.getByRole('button', { name: 'Sign out' }).click()
  await sample.enter(page, 'founder@quorvane.example')
  await heading(page, 'CIC')
  expect(await page.evaluate(() => location.hash)).toBe('#/')
})

test('files that waited for a message are not there for another account', async () => {
  const page = await sample.browser.newPage()
  await sample.signIn(page)
  const compose = async () => {
    await goTo(page, '/initiatives/new')
    await page.getByLabel('Attach files').waitFor({ state: 'attached' })
  }
  const attach = async (name: string) => {
    await compose()
    const file = { name, mimeType: 'text/plain', buffer: Buffer.from('x') }
    await page.getByLabel('Attach files').setInputFiles(file)
    await page.getByText(name, { exact: true }).waitFor()
  }
  const theirs = page.getByText('plan.txt', { exact: true })
  await attach('plan.txt')
  await filesKept(page)
  await page.reload()
  await theirs.waitFor()

  // The session is over before the page is left.
  await page.context().clearCookies()
  await page.reload()
  await sample.enter(page, 'visitor@example.com')
  await page.getByLabel('Company name').fill('Visitors')
  await page.getByRole('button', { name: 'Create workspace' }).click()
  await page.getByLabel(/^What does the company offer/).fill('Tea')
  await page.getByRole('button', { name: 'Finish setup' }).click()
  // Before the answer there is no other page than the setup.
  await page.waitForFunction(() => location.hash === '#/initiatives/new')
  await attach('own.txt')
  expect(await theirs.count()).toBe(0)
})

test('a new founder without any agent tool comes to a first initiative', async () => {
  const page = await sample.browser.newPage()
  await sample.signIn(page, 'alone@example.com')
  // What is wrong with a field is told in the colour of faults, not as quiet as its hint.
  await page.getByLabel(/^Website/).fill('x'.repeat(501))
  await page.keyboard.press('Enter')
  const [told, critical] = await page.getByRole('alert').evaluate(alert => {
    const sample = alert.appendChild(document.createElement('i'))
    sample.style.color = 'var(--critical)'
    return [alert, sample].map(element => getComputedStyle(element).color)
  })
  expect(told).toBe(critical)
  await page.getByLabel('Company name').fill('Harbour')
  await page.getByRole('button', { name: 'Create workspace' }).click()
  await page.getByLabel(/^What does the company offer/).fill('Tea for offices')
  await page.getByLabel(/^What matters most/).fill('Ten offices that reorder')
  await page.getByRole('button', { name: 'Finish setup' }).click()
  await page.getByRole('button', { name: 'Start without an agent' }).click()
  await heading(page, 'Ten offices that reorder')
  await page.getByText('No agent has read this initiative yet.').waitFor()
})

test('a lost server is named, not taken for a sign-out, and the work goes on when it is back', async () => {
  const { page } = await sample.open()
  await goTo(page, '/initiatives')
  await heading(page, 'Initiatives')
  await page.route('**/api/auth/get-session', route => route.abort())
  await page.reload()
  await heading(page, 'Quorvane can’t reach its server')
  expect(await page.getByLabel('Email').count()).toBe(0)
  await page.unroute('**/api/auth/get-session')
  await heading(page, 'Initiatives')
})

test('eight windows of one browser all load, and all hear of a change', async () => {
  const { page } = await sample.open()
  const windows = await Promise.all(
    Array.from({ length: 7 }, async () => {
      const other = await page.context().newPage()
      await other.goto(sample.server.address)
      await heading(other, 'CIC')
      return other
    }),
  )
  for (const window of [page, ...windows]) await goTo(window, '/initiatives')
  for (const window of [page, ...windows]) await heading(window, 'Initiatives')
  const client = connect(sample.server.address, await sample.server.signIn(SAMPLE_FOUNDER))
  const [workspace] = await client.listWorkspaces.query()
  await client.startMission.mutate({ workspaceSlug: workspace!.slug, objective: 'Paint the crane' })
  for (const window of [page, ...windows]) await window.getByText('Paint the crane').first().waitFor()
})
