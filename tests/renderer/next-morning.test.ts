// Windows that stood open over the night, as most do.
import { dayIn, emptySalesLead } from '@quorvane/operating-contracts'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { accountFor } from '../../packages/api-server/auth/sessions.ts'
import { founderOf, SAMPLE_FOUNDER } from '../../packages/api-server/sample/sample-founder.ts'
import { goTo, heading, type Sample, startSample } from './sample-window.ts'

const DAY = 24 * 60 * 60_000

let sample: Sample
let lead: string
beforeAll(async () => {
  sample = await startSample()
  const { services } = sample.server.server
  const founder = founderOf(services, accountFor(services.store, SAMPLE_FOUNDER))
  const { slug: workspaceSlug } = (await founder.listWorkspaces())[0]!
  const { timezone } = await founder.getAccountSettings()
  const dueDate = dayIn(new Date(Date.now() + DAY), timezone ?? 'UTC')
  const { id } = await founder.saveSalesRecord({
    workspaceSlug,
    document: {
      ...emptySalesLead(sample.now().toISOString()),
      title: 'Marit',
      stageId: 'contacted',
      dueDate,
    },
  })
  lead = id
  await founder.createVideoProject({ workspaceSlug, title: 'Regatta', aspectRatio: '9:16' })
})
afterAll(() => sample?.close())

async function windowAt(route: string) {
  const { page } = await sample.open()
  await page.clock.install({ time: sample.now() })
  await page.reload()
  await heading(page, 'CIC')
  await goTo(page, route)
  return page
}

/** The founder goes to a window again. */
async function comeBackTo(page: Page) {
  await page.clock.setSystemTime(sample.now())
  await page.evaluate(() => window.dispatchEvent(new Event('focus')))
}

test('they tell what is true today, and keep what was begun', async () => {
  const list = await windowAt('/sales')
  await list.getByText('Fjällbacka Hamn').waitFor()
  expect(await list.getByText('Marit').count()).toBe(0)

  const room = await windowAt(`/sales/${lead}`)
  await room.getByText('In 1d').waitFor()
  await room.getByRole('combobox', { name: 'Network' }).click()
  await room.getByRole('option').first().click()
  await room.getByLabel('Handle').pressSequentially('marit.sai')

  const video = await windowAt('/video')
  await video.getByText('Edited Today').first().waitFor()
  await video.getByRole('button', { name: 'Manual project' }).click()
  await video.getByLabel('Project name').pressSequentially('Spring at the har')

  sample.pass(DAY)
  // The computer slept, with this window in front.
  await list.clock.fastForward(DAY)
  await list.getByText('Marit').waitFor()

  await comeBackTo(room)
  await room.getByText('Due today').waitFor()
  await room.keyboard.type('ls')
  expect(await room.getByLabel('Handle').inputValue()).toBe('marit.sails')

  await comeBackTo(video)
  await video.getByText('Edited Yesterday').first().waitFor()
  await video.keyboard.type('bour')
  expect(await video.getByRole('dialog').getByLabel('Project name').inputValue()).toBe(
    'Spring at the harbour',
  )
})
