// An initiative from the first sentence to its closing review, as a founder sees it: the built interface, a real server
// and device, and the real Claude Code. Only its model is played.
import { readFile } from 'node:fs/promises'
import path from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { answered } from '../../packages/native-runtime/testing/script.ts'
import { goTo } from './sample-window.ts'
import { type SampleWithAgents, startSampleWithAgents } from './sample-with-agents.ts'

vi.setConfig({ testTimeout: 240_000 })

let sample: SampleWithAgents
beforeAll(async () => {
  sample = await startSampleWithAgents()
})
afterAll(() => sample?.close())

const press = (page: Page, name: string | RegExp) => page.getByRole('button', { name }).first().click()

test('stated, asked back, planned, approved, built, released and closed', async () => {
  const { agents } = sample
  const options = [
    { label: 'Offices', description: 'A few large orders' },
    { label: 'Homes', description: 'Many small ones' },
  ]
  agents.model.on(
    'Sell more tea',
    { ask: [{ question: 'To whom?', header: 'Buyers', options }] },
    { host: 'update_initiative', input: { title: 'Tea for offices' } },
    {
      host: 'save_document',
      input: { title: 'Tea plan', type: 'plan', content: '# Tea plan\n\nWrite to offices.' },
    },
    {
      host: 'save_task',
      input: {
        fields: {
          title: 'Write the letter',
          description: 'One page',
          outcome: 'A letter',
          acceptanceCriteria: 'It fits on a page',
          executor: 'build',
        },
      },
    },
    ({ results }) => ({
      host: 'propose_plan',
      input: {
        target: 'Ten offices buy tea',
        closeCondition: 'Ten orders are paid',
        plan: answered(results, 'artifactId'),
      },
    }),
    { say: 'The plan is ready for you.' },
  )
  // The initiative hears the Build's title too, but only the Build how it is judged.
  agents.model.on(
    '## Acceptance criteria\nIt fits on a page',
    { write: path.join(agents.folder, 'letter.txt'), content: 'Dear office\n' },
    { run: `touch ${path.join(agents.home, 'sent.txt')}` },
    { say: 'The letter is written.' },
  )
  // A later script goes before an earlier one: these words come with the whole plan.
  agents.model.on(
    'Approved: a plan',
    ({ results }) => ({
      host: 'propose_build',
      input: { taskId: answered(results, 'taskId'), workingDirectory: agents.folder },
    }),
    { say: 'The letter can be built.' },
  )
  agents.model.on(
    'Close it',
    ({ results }) => ({
      host: 'update_initiative',
      input: {
        stage: 'Verifying',
        closingReview: {
          summary: 'Ten offices buy tea.',
          answers: [{ question: 'outcome', status: 'met', evidence: 'Ten paid orders' }],
          founderSteps: [],
          artifactId: answered(results, 'artifactId'),
        },
      },
    }),
    { say: 'That is all.' },
  )

  const { page, failures } = await sample.open()
  await goTo(page, '/initiatives/new')
  // The screen before may still be there, with a box of its own.
  await page.getByRole('textbox', { name: 'Initiative objective' }).fill('Sell more tea')
  await page.locator('form [type=submit]').click()

  await press(page, /need attention/)
  await page.getByRole('button', { name: /^Offices/ }).click()
  await press(page, 'Answer')
  await page.getByText('Ten offices buy tea').first().waitFor()
  await page.keyboard.press('Escape')
  await press(page, /^Accept/)
  await page.getByText('The letter can be built.').waitFor()

  const room = await page.evaluate(() => location.hash.slice(1))
  await goTo(page, '/decisions')
  await page
    .getByRole('article', { name: /Write the letter/ })
    .getByRole('button', { name: 'Approve' })
    .click()
  await page.getByText('sent.txt').first().waitFor()
  await press(page, 'Allow once')
  await expect
    .poll(() => readFile(path.join(agents.folder, 'letter.txt'), 'utf8').catch(() => ''))
    .toBe('Dear office\n')

  await goTo(page, room)
  await page.getByRole('textbox', { name: 'Message' }).fill('Close it')
  // A key says nothing while the room still asks whether a device is there; a press waits for it.
  await press(page, /^(Send|Steer)$/)
  await page.getByText('Ten offices buy tea.').first().waitFor()
  await press(page, 'Mark released')
  await page.getByText('Release', { exact: true }).first().waitFor()

  await press(page, 'Close initiative')
  await page.getByRole('menuitem', { name: 'Resolve…' }).click()
  await page.getByRole('combobox', { name: 'Verdict' }).click()
  await page.getByRole('option', { name: 'Met', exact: true }).click()
  await page.getByRole('textbox', { name: 'Verdict summary' }).fill('Ten orders are paid.')
  await press(page, 'Record verdict')
  await page.getByText('Outcome met').waitFor()
  await goTo(page, '/initiatives?view=closed')
  await page.getByRole('link', { name: /Tea for offices/ }).waitFor()
  expect(failures).toEqual([])
})
