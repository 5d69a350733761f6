// The founder goes through what the sales agent found while it is still finding.
import { emptySalesLead } from '@quorvane/operating-contracts'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { SAMPLE_FOUNDER } from '../../packages/api-server/sample/sample-founder.ts'
import { caller } from '../../packages/api-server/testing/fill-workspace.ts'
import { goTo, type Sample, startSample } from './sample-window.ts'
import { pressWhatSlidesThere } from './slides-there.ts'

/**
 * A second lead arrives while the founder is about to turn down the first. The leads are saved
 * through the server's services, not the page, so the open list has to take in the newcomer by
 * itself. Afterwards the first must be gone and the second still there.
 */
let sample: Sample
beforeAll(async () => {
  sample = await startSample()
})
afterAll(() => sample?.close())

test('a press that was meant for one lead turns down no other that has just slid there', async () => {
  const founder = caller(sample.server.server.services, SAMPLE_FOUNDER)
  const [workspace] = await founder.listWorkspaces()
  const find = (title: string, fit: number) =>
    founder.saveSalesRecord({
      workspaceSlug: workspace!.slug,
      document: { ...emptySalesLead(new Date().toISOString()), title, fit },
    })
  await find('Good harbour', 99)
  const { page } = await sample.open()
  await goTo(page, '/sales')
  const lead = (title: string) => page.getByRole('listitem').filter({ hasText: title })
  const button = lead('Good harbour').getByRole('button', { name: 'Disqualify' })
  await pressWhatSlidesThere(button)
  // The fit is one above the first lead's 99, so a list ordered by fit puts the newcomer in its
  // place.
  await find('Better harbour', 100)
  await lead('Better harbour').waitFor()
  // The button is found by its lead's title, wherever it has moved.
  await button.press('Enter')
  await lead('Good harbour').waitFor({ state: 'detached' })
  expect(await lead('Better harbour').count()).toBe(1)
})
