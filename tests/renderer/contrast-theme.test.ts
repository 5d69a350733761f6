// What a contrast theme of the system leaves of the interface.
import { afterAll, beforeAll, expect, test } from 'vitest'
import { goTo, heading, type Sample, startSample } from './sample-window.ts'

let sample: Sample
beforeAll(async () => {
  sample = await startSample()
})
afterAll(() => sample?.close())

test('with a contrast theme a switch shows whether it is on', async () => {
  const { page } = await sample.open({ forcedColors: 'active' })
  await goTo(page, '/settings/general')
  await heading(page, 'Settings')
  const one = page.getByRole('switch').first()
  const ground = () => one.evaluate(element => getComputedStyle(element).backgroundColor)
  const on = await ground()
  await one.click()
  await expect.poll(ground).not.toBe(on)
  expect(await one.isChecked()).toBe(false)
})
