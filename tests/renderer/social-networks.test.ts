// A company's day on its social networks in a real browser: connected, posted, read, promoted, stopped.
import type { Page } from 'playwright-core'
import sharp from 'sharp'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { SAMPLE_FOUNDER } from '../../packages/api-server/sample/sample-founder.ts'
import { followPosts } from '../../packages/api-server/social/follow-posts.ts'
import { caller } from '../../packages/api-server/testing/fill-workspace.ts'
import { fillNetworks } from '../../packages/api-server/testing/zernio/fill-networks.ts'
import { startZernio, type ZernioStandIn } from '../../packages/api-server/testing/zernio/stand-in.ts'
import { goTo, heading, type Sample, startSample } from './sample-window.ts'

const HOUR = 3_600_000
/**
 * A promise, begun when the module loads and awaited where the picture is attached.
 */
const PIER = sharp({ create: { width: 1080, height: 1080, channels: 3, background: '#357' } })
  .png()
  .toBuffer()
let sample: Sample
let networks: ZernioStandIn
beforeAll(async () => {
  // The networks start first because the server needs their address. Their clock is a function
  // since sample has no value yet; it may be called only after the next line has finished.
  networks = await startZernio({ now: () => sample.now() })
  sample = await startSample({ zernioAddress: networks.address })
})
// If a start failed, its variable is still empty, and the other one is closed all the same.
afterAll(() => Promise.all([sample?.close(), networks?.close()]))

/** Time passes, and the networks are asked as often as it takes. */
async function pass(ms: number) {
  sample.pass(ms)
  // Each look is followed by another minute, so that work due a little later is met too.
  // pass(HOUR) thus moves the clock by 3,600,000 + 3 × 60,000 = 3,780,000 ms.
  for (let look = 0; look < 3; look++) {
    await followPosts(sample.server.server.services)
    sample.pass(60_000)
  }
}
/**
 * The name has to match whole, and a click fails if two buttons bear it.
 */
const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click()

it('connects the accounts, publishes on three of them, and pays for what did well', async () => {
  const { page, failures } = await sample.open()
  await goTo(page, '/growth')
  await page.getByRole('link', { name: 'Connect an account' }).click()
  await press(page, 'Connect Zernio')
  await page.getByLabel('API key').fill(networks.key)
  await press(page, 'Check and connect')
  await page.getByRole('switch', { name: 'Publish to Havn' }).waitFor()
  // Once connected, the key must not stand in the page's markup.
  expect(await page.content()).not.toContain(networks.key)

  await goTo(page, '/growth/posts/new')
  // The wait begins before the click, or the chooser could open unheard. It is awaited only when
  // the files are handed over.
  const choosing = page.waitForEvent('filechooser')
  await press(page, '+ Add files')
  await (await choosing).setFiles({ name: 'pier.png', mimeType: 'image/png', buffer: await PIER })
  // Written while the picture is on its way.
  await page.getByRole('textbox', { name: 'Post text' }).fill('The season opens.')
  // The pressed button shows that the picture has arrived; only then does it mean something that
  // the text is still there.
  await page.getByRole('button', { name: 'pier.png', pressed: true }).waitFor()
  expect(await page.getByRole('textbox', { name: 'Post text' }).inputValue()).toBe('The season opens.')
  for (const label of ['Havn', '@havn', '@havn.boats'])
    await page.getByRole('switch', { name: `Post to ${label}`, exact: true }).click()
  await press(page, 'Propose')
  await heading(page, 'The season opens.')
  // Proposing alone publishes nothing.
  expect(networks.posts.posts).toEqual([])
  // A double click must not approve twice: further down exactly one post is expected.
  await page.getByRole('button', { name: 'Approve', exact: true }).dblclick()
  await page.getByText('Publishing', { exact: true }).first().waitFor()
  expect(await page.getByRole('alert').allInnerTexts()).toEqual([])
  await pass(HOUR)
  // One link for each of the three accounts, though the networks hold a single post for them all.
  await expect.poll(() => page.getByRole('table', { name: 'Accounts' }).getByRole('link').count()).toBe(3)
  expect(networks.posts.posts).toHaveLength(1)

  // The numbers change at the networks only. The page can show 840 views once pass() has fetched
  // them.
  networks.posts.numbers.set('li', { views: 840, likes: 31 })
  await pass(25 * HOUR)
  await page.getByText('840 views').waitFor()

  await goTo(page, '/growth?tab=results')
  const published = page
    .getByRole('table', { name: 'Results' })
    .getByRole('cell', { name: / at \d/ })
    .first()
  // A long date is put into the cell, and text wider than the cell would make scrollWidth exceed
  // clientWidth. The length of today's date therefore does not decide the outcome.
  const isWhole = await published.evaluate(cell => {
    cell.textContent = 'Dec 28, 2026 at 10:48 AM'
    return cell.scrollWidth <= cell.clientWidth
  })
  expect(isWhole).toBe(true)

  const founder = caller(sample.server.server.services, SAMPLE_FOUNDER)
  const [workspace] = await founder.listWorkspaces()
  const own = { workspaceSlug: workspace!.slug }
  const { rows } = await founder.listSocialResults(own)
  // The form for an ad takes post and account from the address, so the post's id is asked from the
  // server first.
  const post = rows.find(row => row.accountId === 'li')!.postId
  await goTo(page, `/growth/ads/new?post=${post}&account=li`)
  await page.getByLabel('Daily budget').fill('5')
  await page.getByRole('combobox', { name: 'End date' }).click()
  // The page's clock stayed behind the server's, for which the first day may be over.
  await page.getByRole('option').nth(3).click()
  await press(page, 'Propose')
  await page.getByRole('button', { name: /^Approve/ }).click()
  // The order reaches the networks after the approval, and the typed '5' arrives there as a
  // number.
  await expect.poll(() => networks.ads.orders).toMatchObject([{ postId: 'post-1', budgetAmount: 5 }])
  await press(page, 'Pause The season opens.')
  await expect.poll(() => networks.ads.ads[0]?.status).toBe('paused')
  expect(failures).toEqual([])
})

it('answers a comment, makes a lead of who wrote, and writes to them', async () => {
  fillNetworks(networks)
  // Instagram takes no answer later than a day after it.
  networks.inbox.conversations[0]!.messages[0]!.createdAt = sample.now().toISOString()
  const founder = caller(sample.server.server.services, SAMPLE_FOUNDER)
  const [workspace] = await founder.listWorkspaces()
  // The key is saved through the server, so nothing here depends on the form that the first test
  // fills in.
  await founder.saveZernioConnection({ workspaceId: workspace!.id, key: networks.key })
  const { page, failures } = await sample.open()
  await goTo(page, '/growth?tab=inbox')
  await page.getByRole('link', { name: /Per Holm: Is there room/ }).click()
  await press(page, 'Reply')
  const field = page.getByRole('textbox', { name: 'Reply', exact: true })
  await field.fill('There is, at the north pier.')
  await press(page, 'Send')
  // The emptied field is the sign that the reply went out; before that the networks may not have
  // it.
  await expect.poll(() => field.inputValue()).toBe('')
  const [comment] = networks.inbox.commentedPosts[0]!.comments
  expect(comment!.replies).toMatchObject([{ message: 'There is, at the north pier.' }])

  await goTo(page, '/growth?tab=inbox')
  await page.getByRole('link', { name: /Karin Lind Do you have berths/ }).click()
  await press(page, 'New lead')
  await page.getByRole('link', { name: 'Open the lead' }).click()
  await press(page, 'Write draft')
  await page.getByRole('region', { name: 'Draft' }).getByLabel('Message').click()
  await page.keyboard.type('Shall I keep one for you?')
  const send = page.getByRole('button', { name: 'Send on Instagram' })
  // While the typed words are unsaved, sending is locked, so that no older draft goes out in their
  // place. The click after Save waits until the button is free again.
  await expect.poll(() => send.isDisabled()).toBe(true)
  await press(page, 'Save')
  await send.click()
  await page.getByText('Sent · Instagram').waitFor()
  // The newest message is the last one in the conversation.
  expect(networks.inbox.conversations[0]!.messages.at(-1)).toMatchObject({
    message: 'Shall I keep one for you?',
  })
  expect(failures).toEqual([])
})
