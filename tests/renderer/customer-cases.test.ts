// A customer's case in a real browser: brought in from a real support desk, answered and closed there.
import { afterAll, beforeAll, expect, it } from 'vitest'
import { SAMPLE_FOUNDER } from '../../packages/api-server/sample/sample-founder.ts'
import { caller } from '../../packages/api-server/testing/fill-workspace.ts'
import { type SupportDesk, startSupportDesk } from '../../packages/api-server/testing/support-tool-server.ts'
import { goTo, type Sample, startSample } from './sample-window.ts'

/**
 * One case travels both ways between the sample application and the support desk started beside
 * it. The desk's address and token are saved as a connection first; then a customer's message is
 * written at the desk, and the founder opens, answers and closes it in the browser. The answer and
 * the closing are each checked twice: in the words of the page, and in the desk's own conversation
 * `a`.
 */
let sample: Sample
let desk: SupportDesk
beforeAll(async () => {
  ;[sample, desk] = await Promise.all([startSample(), startSupportDesk()])
})
afterAll(() => Promise.all([sample.close(), desk.close()]))

it('brings a customer’s question in, and takes the answer and the closing back', async () => {
  const founder = caller(sample.server.server.services, SAMPLE_FOUNDER)
  const [workspace] = await founder.listWorkspaces()
  const { url, token } = desk
  await founder.saveCompanyMcpConnection({ workspaceId: workspace!.id, url, token })
  desk.writes('a', 'It should have come on Monday.', { subject: 'Where is my refund?' })

  const { page, failures } = await sample.open()
  await goTo(page, '/operations')
  await page.getByRole('button', { name: 'Refresh cases' }).click()
  await page.getByRole('link', { name: /Where is my refund/ }).click()
  await page.getByRole('textbox', { name: 'Reply draft' }).fill('It arrives tomorrow.')
  // The draft has to outlast the reload: it isn't typed again, yet it is the text that the desk
  // must receive below.
  await page.reload()
  const send = page.getByRole('button', { name: 'Send reply' })
  await expect.poll(() => send.isEnabled()).toBe(true)
  // `press` puts the focus on the button before it sends the key, so the button holds the
  // keyboard's place that is checked after sending.
  await send.press('Enter')
  await page.getByText('Reply sent.').waitFor()
  // It has nothing more to send, and yet keeps the keyboard's place.
  expect(await send.isDisabled()).toBe(true)
  expect(await send.evaluate(button => button === document.activeElement)).toBe(true)
  expect(desk.conversations.get('a')!.messages.at(-1)).toMatchObject({ content: 'It arrives tomorrow.' })
  await page.getByRole('button', { name: 'Close report' }).click()
  await page.getByText('Status updated in the support source.').waitFor()
  expect(desk.conversations.get('a')!.status).toMatchObject({ value: 'closed' })
  // A closed case also leaves the list, which a status message alone wouldn't show.
  await page.getByRole('link', { name: /Where is my refund/ }).waitFor({ state: 'detached' })
  expect(failures).toEqual([])
})
