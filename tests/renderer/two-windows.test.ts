// One record edited in two windows: neither loses a word, and where both changed the same the founder chooses.
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { goTo, heading, type Sample, startSample } from './sample-window.ts'

let sample: Sample
beforeAll(async () => {
  sample = await startSample()
})
afterAll(() => sample?.close())

/**
 * What differs between the editors, so that one test can walk through them all. Fields and buttons
 * are given by the names the page shows.
 */
interface Edited {
  /** Finds the record. */
  record: string
  route: string
  /** Both change this one, and only the other window changes the second. */
  fields: [string, string]
  save: string
  take: string
}

/**
 * The key becomes the test's title. Each query may find several records, of which the first is
 * taken, and ':id' in the route is replaced by its id. The coalesce in the first query is NULL
 * only if an agent has none of the three settings, which leaves the plain scheduled ones.
 */
const EDITORS: Record<string, Edited> = {
  'an agent': {
    record: `SELECT id FROM automations WHERE json_extract(config, '$.kind') = 'scheduled'
      AND coalesce(json_extract(config, '$.observation'), json_extract(config, '$.library'), json_extract(config, '$.brief')) IS NULL`,
    route: '/automations/:id',
    fields: ['Name', 'Prompt'],
    save: 'Save',
    take: 'Take latest',
  },
  'an observation': {
    record: `SELECT id FROM automations WHERE json_extract(config, '$.observation.status') = 'active'`,
    route: '/observe/:id/edit',
    fields: ['Observation question', 'Measure purpose 1'],
    save: 'Save changes',
    take: 'Take latest',
  },
  'a lead': {
    record: `SELECT id FROM sales_records WHERE kind = 'lead'`,
    route: '/sales/:id',
    fields: ['Company', 'Role'],
    save: 'Save',
    take: 'Load saved revision',
  },
  'a video': {
    record: 'SELECT id FROM video_projects',
    route: '/video/:id',
    fields: ['Visual direction', 'Caption'],
    save: 'Save',
    take: 'Discard draft and load saved version',
  },
}

test.each(Object.entries(EDITORS))('%s', async (_, { record, route, fields, save, take }) => {
  const { id } = sample.server.server.services.store.get<{ id: string }>(record)!
  // Each window has a context of its own, with separate storage, so a draft kept in one cannot
  // turn up in the other.
  const [mine, theirs] = (await Promise.all([sample.open(), sample.open()])).map(({ page }) => page) as [
    Page,
    Page,
  ]
  const [both, one] = fields
  const field = (page: Page, label: string) => page.getByRole('textbox', { name: label, exact: true })
  const button = (page: Page, label: string) => page.getByRole('button', { name: label, exact: true })
  // Goes by way of the start screen even when the record is already open, so that the editor is
  // built anew and reads what is stored.
  async function open(page: Page) {
    await goTo(page, '/')
    // The record's screen may still stand there, and what is typed while the next one takes its place goes nowhere.
    await heading(page, 'CIC')
    await goTo(page, route.replace(':id', id))
    await field(page, both).waitFor()
  }
  // Opens the record afresh first, so the other window saves on top of the latest revision. It
  // does not wait for the save to finish; the caller waits for what the save causes in its own
  // window.
  async function saveThere(words: Record<string, string>) {
    await open(theirs)
    for (const [label, text] of Object.entries(words)) await field(theirs, label).fill(text)
    await button(theirs, save).click()
  }

  // First round: an unsaved 'Mine' meets a saved 'Theirs'.
  await open(mine)
  await field(mine, both).fill('Mine')
  await saveThere({ [both]: 'Theirs', [one]: 'Their other words' })
  await button(mine, 'Keep mine').waitFor()
  await button(mine, 'Compare').click()
  await button(mine, 'Keep mine').click()
  // Keeping mine settles only the field that both changed. The second one, untouched here, takes
  // over the other window's words.
  await expect.poll(() => field(mine, one).inputValue()).toBe('Their other words')
  expect(await field(mine, both).inputValue()).toBe('Mine')
  await button(mine, save).click()
  // Read in the other window, the value must come from the server and not from a draft in mine.
  await open(theirs)
  await expect.poll(() => field(theirs, both).inputValue()).toBe('Mine')

  // Second round, with the opposite choice: the draft is given up for what was saved.
  await open(mine)
  await field(mine, both).fill('Mine again')
  await saveThere({ [both]: 'Theirs again' })
  await button(mine, take).click()
  await expect.poll(() => field(mine, both).inputValue()).toBe('Theirs again')
  // Opened once more, to show that the draft is gone and does not come back over the saved words.
  await open(mine)
  expect(await field(mine, both).inputValue()).toBe('Theirs again')
  await mine.context().close()
  await theirs.context().close()
})
