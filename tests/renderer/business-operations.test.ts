// A business operation as the founder lives it: the company's real tool server and database, connected, used, settled.
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { MARINA_QUERY } from '../../packages/api-server/testing/company-database.ts'
import {
  type CompanySystems,
  startCompanySystems,
} from '../../packages/api-server/testing/company-tool-server.ts'
import { goTo, heading, type Sample, startSample } from './sample-window.ts'

let sample: Sample
let company: CompanySystems
beforeAll(async () => {
  ;[sample, company] = await Promise.all([startSample(), startCompanySystems()])
})
afterAll(() => Promise.all([sample?.close(), company?.close()]))

const TITLE = 'Credit a marina'
const credit = async () =>
  (await company.database.run(`SELECT credit_cents FROM marinas WHERE id = 'marina-1'`)).rows[0]!.credit_cents

const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click()

async function openDetail(page: Page, name: string) {
  // An open drawer covers the end of the row.
  await page.getByRole('link', { name }).click({ position: { x: 40, y: 12 } })
  return page.getByRole('dialog', { name })
}

async function connectSystems(page: Page) {
  await goTo(page, '/settings/integrations')
  await openDetail(page, 'Company tool server')
  await press(page, 'Connect the tool server')
  await page.getByRole('textbox', { name: 'Address' }).fill(company.toolServer.url)
  await page.getByLabel('Access token').fill('not the token')
  await press(page, 'Check and connect')
  await page.getByRole('alert').waitFor()
  await page.getByLabel('Access token').fill(company.toolServer.token)
  await press(page, 'Check and connect')
  await page.getByRole('heading', { name: 'Operations' }).waitFor()

  await openDetail(page, 'Postgres databases')
  await press(page, 'Add a database')
  await page.getByRole('textbox', { name: 'Name' }).fill('Production')
  await page.getByLabel('Address').fill(company.database.address)
  await press(page, 'Check and add')
  await page.getByText('Ready', { exact: true }).waitFor()
}

async function register(page: Page) {
  const detail = await openDetail(page, 'Company tool server')
  await press(page, 'Add an operation')
  await page.getByLabel('Target database').click()
  await page.getByRole('option', { name: 'Production' }).click()
  await page.getByRole('textbox', { name: 'Target query' }).fill(MARINA_QUERY)
  await press(page, 'Register operation')
  await detail.getByText('Prepare an action').waitFor()
  await press(page, 'Done')
}

/** From the open drawer of the tool server to a proposal that waits. */
async function propose(page: Page, cents: string) {
  if (!(await page.getByLabel('Amount in cents').isVisible()))
    await page.getByText('Prepare an action').click()
  await page.getByLabel('Marina', { exact: true }).fill('marina-1')
  await page.getByLabel('Amount in cents').fill(cents)
  await page.keyboard.press('Enter')
  await press(page, 'Propose action')
  await page.getByText('Proposal ready for review.').waitFor()
}

/** In the queue, by keyboard alone. */
async function approve(page: Page) {
  await goTo(page, '/decisions')
  await heading(page, 'Decisions')
  const row = page.getByRole('article', { name: TITLE })
  await row.getByText('Ærø Harbour').waitFor()
  for (let steps = 0; steps < 20 && !(await row.getAttribute('aria-current')); steps++)
    await page.keyboard.press('j')
  await page.keyboard.press('Tab')
  await page.keyboard.press('Tab')
  await expect.poll(() => page.evaluate(() => document.activeElement?.textContent)).toBe('Approve operation')
  await page.keyboard.press('Enter')
  await row.waitFor({ state: 'detached' })
}

test('a business operation goes from the company’s own software to a settled outcome', async () => {
  const { page, failures } = await sample.open()
  await connectSystems(page)
  expect(await page.content()).not.toContain(company.toolServer.token)
  await register(page)
  await propose(page, '250')
  expect(await credit()).toBe(500)

  await approve(page)
  await expect.poll(credit).toBe(750)
  await goTo(page, '/settings/integrations?open=company-mcp')
  const outcome = page.getByRole('status').filter({ hasText: 'Completed' })
  await outcome.getByText('After', { exact: true }).waitFor()
  expect(await outcome.textContent()).toMatch(/Before.*500.*After.*750/)

  // The tool does its work, but its answer can't be understood.
  company.toolServer.state.answer = async () => 'well'
  await propose(page, '100')
  await approve(page)
  await goTo(page, '/notifications')
  await page.getByRole('main').getByText(`Outcome unconfirmed: ${TITLE}`).click()
  await page.getByText('Outcome unconfirmed', { exact: true }).waitFor()
  expect(company.toolServer.state.calls).toHaveLength(2)
  await press(page, 'Applied')
  await page.getByText('You marked this applied.').waitFor()
  expect(company.toolServer.state.calls).toHaveLength(2)
  expect(failures).toEqual([])
})
