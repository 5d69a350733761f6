// A whole Build as a founder sees it: the built interface, a real server and device, and the real Claude Code. Only
// its model is played.
import path from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { goTo, heading } from './sample-window.ts'
import { type SampleWithAgents, startSampleWithAgents } from './sample-with-agents.ts'

vi.setConfig({ testTimeout: 180_000 })

let sample: SampleWithAgents
beforeAll(async () => {
  sample = await startSampleWithAgents()
})
afterAll(() => sample?.close())

const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click()
const say = async (page: Page, text: string) => {
  await page.getByRole('textbox', { name: 'Message' }).fill(text)
  await page.keyboard.press('Control+Enter')
}

test('a founder starts a Build, answers it, steers, stops and goes on', async () => {
  const { agents } = sample
  const options = [
    { label: 'Red', description: 'Warm' },
    { label: 'Blue', description: 'Cool' },
  ]
  agents.model.on(
    'Paint the boat',
    { ask: [{ question: 'Which colour?', header: 'Colour', options }] },
    { write: path.join(agents.folder, 'paint.txt'), content: 'blue paint\n' },
    { run: `touch ${path.join(agents.home, 'made.txt')}`, escalated: true },
    { say: 'Painted **blue**.' },
  )
  agents.model.on('Oil the planks', { run: 'sleep 4' })
  agents.model.on('Only the bow', { say: 'The bow is oiled, the rest is as it was.' })
  agents.model.on('Sand the deck', { run: 'sleep 60' })
  agents.model.on('Go on', { say: 'The deck is next.' })

  const { page, failures } = await sample.open()
  await goTo(page, '/build')
  await page.getByRole('textbox', { name: 'Build objective' }).fill('Paint the boat')
  await press(page, 'Start Build')
  await heading(page, 'Paint the boat')

  await page.getByRole('button', { name: /^Blue/ }).click()
  await press(page, 'Answer')
  await press(page, 'Allow once')
  await page.getByText('Painted blue.').waitFor()
  await page
    .getByRole('region', { name: /^Working diff/ })
    .getByText('+blue paint')
    .waitFor()
  await page.getByText('Ready for review').waitFor()

  await say(page, 'Oil the planks')
  await page.getByText('$ sleep 4').waitFor()
  await page.getByRole('textbox', { name: 'Message' }).fill('Only the bow')
  await press(page, 'Steer')
  await page.getByText('The bow is oiled').waitFor()
  await page.getByText('Ready for review').waitFor()

  await say(page, 'Sand the deck')
  await page.getByText('$ sleep 60').waitFor()
  await press(page, 'Stop')
  await page.getByText('Stopped', { exact: true }).waitFor()
  await say(page, 'Go on')
  await page.getByText('The deck is next.').waitFor()

  const { store } = sample.server.server.services
  const id = new URL(page.url()).hash.split('/').at(-1)!
  const isAtWork = () =>
    store.get('SELECT 1 FROM runs WHERE finished_at IS NULL AND conversation_id = ?', decodeURIComponent(id))
  for (const command of ['/compact', '/clear']) {
    // The screen may still show how the turn before this command ended.
    await expect.poll(isAtWork).toBeUndefined()
    await page.getByText('Ready for review').waitFor()
    await say(page, command)
    await expect.poll(() => page.getByRole('textbox', { name: 'Message' }).inputValue()).toBe('')
  }
  expect(failures).toEqual([])
})
