// Whatever can be approved is read whole and answered, however long its titles, links and paths are.
import { afterAll, beforeAll, expect, test } from 'vitest'
import { propose } from '../../packages/api-server/decisions/propose.ts'
import { outOfReach } from './in-reach.ts'
import { LONG_TITLE, longProposals } from './long-proposals.ts'
import { goTo, heading, type Sample, startSample } from './sample-window.ts'

let sample: Sample
let missionId: string
let proposed: { id: string; kind: string }[]
beforeAll(async () => {
  sample = await startSample()
  const { services } = sample.server.server
  const { store } = services
  // The order by rowid makes the choice the same in each run, and the tests below rely on there
  // being such an initiative.
  const initiative = store.get<{ id: string; workspace_id: string }>(
    `SELECT * FROM conversations WHERE kind = 'initiative' ORDER BY rowid LIMIT 1`,
  )!
  missionId = initiative.id
  const place = { workspaceId: initiative.workspace_id, missionId }
  // The long title and the proposals go in together, in one write. The kind is kept beside the id
  // only to name the card when a check fails.
  proposed = store.write(touch => {
    store.run('UPDATE conversations SET title = ? WHERE id = ?', LONG_TITLE, missionId)
    return longProposals.map(({ kind, definition, payload }) => ({
      kind,
      id: propose(services, touch, place, definition, payload).id,
    }))
  })
})
afterAll(() => sample?.close())

/**
 * The pattern is anchored at both ends: 'Approve' counts, while a longer name that merely begins
 * with it does not.
 */
const DECIDED_BY = /^(Approve|Approve operation|Approve change|Accept → Execute|Allow once|Answer)$/

// The proposals are made once and only looked at here, never answered, so both widths find the
// same cards.
test.each([800, 1240])('every word and button of a card is in reach at %i px', async width => {
  const { page, failures } = await sample.open({ viewport: { width, height: 720 } })
  const look = async (name: string, card: ReturnType<typeof page.locator>) => {
    const all = card.getByRole('button', { name: 'Show all' })
    // Asked again at each poll, because the button may appear after the first look. What is hidden
    // has to be unfolded before it can be measured.
    const out = async () => {
      // It stands there only once the card was measured.
      if (await all.count()) await all.click()
      return outOfReach(card)
    }
    // An empty list means that nothing is out of reach; the message tells which card failed.
    await expect.poll(out, { message: name }).toEqual([])
    // Exactly one: a card with no deciding button fails, and so does one with two.
    expect(await card.getByRole('button', { name: DECIDED_BY }).count(), name).toBe(1)
  }

  await goTo(page, '/decisions')
  await heading(page, 'Decisions')
  for (const { id, kind } of proposed) {
    const card = page.locator(`#action-${id}`)
    await card.waitFor()
    await look(kind, card)
  }
  // The plan and its change are shown a second time on the initiative's own screen, in another
  // surrounding, so they are measured there too.
  await goTo(page, `/initiatives/${missionId}`)
  for (const name of ['Plan awaiting your approval', 'Plan change awaiting your approval']) {
    const card = page.getByRole('region', { name, exact: true })
    await card.waitFor()
    await look(name, card)
  }
  await page.getByRole('button', { name: 'Read the whole plan →' }).click()
  const reader = page.getByRole('dialog', { name: 'Plan' })
  // The heading's parent is what gets measured, so the text beside the title counts as well.
  await expect.poll(() => outOfReach(reader.locator('h1').locator('..'))).toEqual([])
  expect(failures).toEqual([])
  await page.context().close()
})
