// The decision queue of the sample company, worked through by keyboard alone.
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { SAMPLE_FOUNDER } from '../../packages/api-server/sample/sample-founder.ts'
import { connect, connectDevice } from '../../packages/api-server/testing/test-server.ts'
import { heading, type Sample, startSample } from './sample-window.ts'

/**
 * Goes through the queue by what the page itself marks: the article with `aria-current` is the
 * proposal in turn, and the focused element's text tells where the keyboard is. The tests open
 * windows of their own but share one sample company and its store, so what one decides, the next
 * finds decided. That is why the first puts its actions back to Pending, and why the last pair
 * resets the rows it needs before it opens a window.
 */
const current = (page: Page) => page.locator('article[aria-current]')
const focused = (page: Page) => page.evaluate(() => document.activeElement?.textContent ?? '')

/** Tab reaches it from where the keyboard is. */
async function tabTo(page: Page, label: string) {
  // The bound turns a button that the keyboard can't reach into an error instead of an endless
  // loop. The look comes before the press, so a label that already has the focus costs no Tab, and
  // one that is 19 presses away is still found.
  for (let steps = 0; steps < 20; steps++) {
    if ((await focused(page)) === label) return
    await page.keyboard.press('Tab')
  }
  throw new Error(`Tab doesn’t reach “${label}”.`)
}

/**
 * Nothing clicks into the field: the words go to whatever has the focus, so they arrive only if
 * the key itself opened the field and put the keyboard there.
 */
async function answer(page: Page, key: string, field: string, send: string) {
  await page.keyboard.press(key)
  await page.getByRole('textbox', { name: field }).waitFor()
  await page.keyboard.type('Wait until the season is over.')
  await tabTo(page, send)
  await page.keyboard.press('Enter')
}

/**
 * The keys are the verdicts that the last test gets from its table, so a further row there needs
 * an entry here.
 */
const VERDICTS = {
  async approve(page: Page) {
    await page.keyboard.press('a')
    // The first key may only move to the button. If it decided at once, the Enter after it could
    // fall on the next proposal.
    expect(await focused(page)).toBe('Approve')
    await page.keyboard.press('Enter')
  },
  reject: (page: Page) => answer(page, 'r', 'Rejection reason', 'Reject this'),
}

let sample: Sample
let device: Awaited<ReturnType<typeof connectDevice>>
beforeAll(async () => {
  sample = await startSample()
  // A Build starts only where agents can run.
  const { address, signIn } = sample.server
  device = await connectDevice(connect(address, await signIn(SAMPLE_FOUNDER)))
})
afterAll(async () => {
  // Either may still be unset if the start failed halfway, and the clean-up then mustn't hide the
  // first error with one of its own.
  device?.disconnect()
  await sample?.close()
})

test('a plan and its change are sent back from their reviews, by keyboard', async () => {
  const { store } = sample.server.server.services
  const { page, failures } = await sample.open()
  for (const [type, link] of [
    ['approve_initiative_plan', 'Review the full plan →'],
    ['change_initiative_plan', 'Open the initiative'],
  ] as const) {
    // Picks a proposal that still waits. Its id finds the article in the queue, then the row whose
    // status must change.
    const { id } = store.get<{ id: string }>(
      `SELECT id FROM actions WHERE type = ? AND status = 'Pending'`,
      type,
    )!
    await page.keyboard.press('Control+i')
    await heading(page, 'Decisions')
    await current(page).waitFor()
    // Walks on until the wanted proposal is the current one. Only the test's time limit ends this
    // if the proposal never comes.
    while ((await current(page).getAttribute('id')) !== `action-${id}`) await page.keyboard.press('j')
    await current(page).getByRole('link', { name: link }).press('Enter')
    await page.getByRole('button', { name: 'Revise' }).first().press('Enter')
    // The room shows the same proposal in its stream and its drawer.
    await page.getByRole('textbox', { name: 'What must change' }).first().waitFor()
    await page.keyboard.type('Wait until the season is over.')
    await tabTo(page, 'Request revision')
    await page.keyboard.press('Enter')
    // The key press returns before the server has written anything, so the store is asked again
    // and again.
    await expect
      .poll(() => store.get<{ status: string }>('SELECT status FROM actions WHERE id = ?', id)!.status)
      .toBe('Revising')
    // The other verdicts need it again.
    store.write(() => store.run(`UPDATE actions SET status = 'Pending', decided_at = NULL WHERE id = ?`, id))
  }
  expect(failures).toEqual([])
  await page.context().close()
})

test('an answer to an agent leaves the keyboard at the next thing that waits', async () => {
  const { page } = await sample.open()
  await page.keyboard.press('Control+i')
  await heading(page, 'Decisions')
  const prompts = page.getByRole('region', { name: /^Waiting for you/ })
  await prompts.first().waitFor()
  // Each round must take away exactly one prompt: with three waiting, two must be left after the
  // first answer, then one, then none.
  for (let left = await prompts.count(); left > 0; left--) {
    const option = prompts.first().getByRole('button', { name: 'No, the marinas need it' })
    // `count` doesn't wait, so a prompt without this option goes straight on to its button.
    if (await option.count()) await option.press('Enter')
    await prompts
      .first()
      .getByRole('button', { name: /^(Allow once|Answer)$/ })
      .press('Enter')
    await expect.poll(() => prompts.count()).toBe(left - 1)
    const place = () => page.evaluate(() => document.activeElement?.closest('main section')?.ariaLabel)
    await expect.poll(place).toBe('Decisions')
    // It stands on what waits, not on a control that the next Enter would press.
    expect(await page.evaluate(() => document.activeElement?.matches('button, a, input'))).toBe(false)
    await page.keyboard.press('Tab')
    // Above its card stands the way to who asks.
    const follows = page.locator(left > 1 ? 'main section section >> ..' : 'main article').first()
    // While others wait, Tab must land in the card of the next prompt; after the last one, when
    // `left` is 1, in the first article of the queue.
    expect(await follows.evaluate(card => card.contains(document.activeElement))).toBe(true)
  }
  await page.context().close()
})

test('whoever is faster than the server finds the next approval as soon as it can be given', async () => {
  const { page } = await sample.open()
  // Holds the way to release the request. The route below stays open until this is called, so the
  // test decides how long the server seems to think.
  let answer: (() => void) | undefined
  await page.route('**/decideAction*', async route => {
    await new Promise<void>(done => {
      answer = done
    })
    // The request never reaches the server, so this approval changes nothing in the store that the
    // later tests share.
    await route.abort()
  })
  await page.keyboard.press('Control+i')
  await heading(page, 'Decisions')
  await current(page).waitFor()
  // Approves one proposal, moves on and asks to approve the next, all while the first request is
  // still held back.
  for (const key of ['j', 'a', 'Enter', 'j', 'a']) await page.keyboard.press(key)
  expect(await focused(page)).not.toBe('Approve')
  // The route's handler sets `answer` only once the request has been caught; to call it earlier
  // would be to call undefined.
  await expect.poll(() => answer).toBeDefined()
  answer!()
  // No key is pressed after the release: the earlier `a` must have been remembered for the focus
  // to arrive now.
  await expect.poll(() => focused(page)).toBe('Approve')
  await page.context().close()
})

test('a double-click decides one thing, not the next one that moves under the pointer', async () => {
  const { page } = await sample.open()
  await page.keyboard.press('Control+i')
  await heading(page, 'Decisions')
  const later = page.locator('article').getByRole('button', { name: 'Later' })
  await later.first().waitFor()
  // The second click of each pair hits whatever has moved up. Of three buttons two must be left,
  // not one.
  for (let left = await later.count(); left > 0; left--) {
    await later.first().dblclick()
    expect(await later.count()).toBe(left - 1)
  }
  await page.context().close()
})

// Approving comes last: only it changes what the proposals are about.
test.each([
  ['reject', 'Rejected'],
  ['approve', 'Executed'],
] as const)(
  'every kind of proposal says what it does, and is decided by keyboard: %s',
  async (verdict, status) => {
    const { store } = sample.server.server.services
    // A business operation has a review of its own, and nothing is connected that could publish or film.
    const others = [
      'execute_workspace_mcp',
      ...(verdict === 'approve' ? ['publish_social_post', 'generate_media'] : []),
    ]
    // 'Rejected' belongs here because the reject round runs first and leaves its proposals so; the
    // approve round takes them up again.
    const OURS = `type NOT IN ('${others.join("', '")}') AND status IN ('Pending', 'Rejected')`
    // With `max(rowid)`, SQLite takes the other columns from the row that has the maximum, so each
    // type gives its newest action.
    const proposals = store.all<{ id: string; type: string }>(
      `SELECT max(rowid), id, type FROM actions WHERE ${OURS} GROUP BY type`,
    )
    // Without enough proposals the loop below would pass and prove next to nothing.
    expect(proposals.length).toBeGreaterThan(3)
    for (const { id } of proposals)
      store.write(() =>
        store.run(`UPDATE actions SET status = 'Pending', decided_at = NULL WHERE id = ?`, id),
      )

    const { page, failures } = await sample.open()
    await page.keyboard.press('Control+i')
    await heading(page, 'Decisions')
    // Only the number of rounds comes from the query. Which proposal is in turn is read from the
    // page, as the queue may have another order.
    for (const _ of proposals) {
      await current(page).waitFor()
      const id = (await current(page).getAttribute('id'))!.replace('action-', '')
      // In words, not as a record.
      expect(await current(page).innerText()).toMatch(/\nApproving [^{]+$/)
      await VERDICTS[verdict](page)
      // The next round must not start while the decided article is still there, or it could read
      // the same id again.
      await page.locator(`#action-${id}`).waitFor({ state: 'detached' })
      await expect
        .poll(() => store.get<{ status: string }>('SELECT status FROM actions WHERE id = ?', id)!.status)
        .toBe(status)
    }
    expect(await page.getByRole('alert').allInnerTexts()).toEqual([])
    expect(failures).toEqual([])
    await page.context().close()
  },
  120_000,
)
