// Long conversations and unsent words.
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { addEvent } from '../../packages/api-server/conversations/events.ts'
import { SAMPLE_FOUNDER } from '../../packages/api-server/sample/sample-founder.ts'
import { caller } from '../../packages/api-server/testing/fill-workspace.ts'
import { filesKept, goTo, heading, type Sample, startSample } from './sample-window.ts'

const LONG = 5000

let sample: Sample
let workspaceId: string
let long: string
let short: string
let ordinary: string

beforeAll(async () => {
  sample = await startSample()
  const founder = caller(sample.server.server.services, SAMPLE_FOUNDER)
  const [workspace] = await founder.listWorkspaces()
  workspaceId = workspace!.id
  const start = async (objective: string) =>
    (await founder.startBuildSession({ workspaceSlug: workspace!.slug, objective })).sessionId
  short = await start('Small')
  long = await start('Large')
  happen(0, LONG)
  ordinary = await start('Ordinary')
  happen(0, 200, ordinary)
})
afterAll(() => sample?.close())

/** Adds lines of many heights to a Build, and lets its rooms hear of them. */
function happen(from: number, to: number, id = long) {
  const { store } = sample.server.server.services
  const build = { id, workspace_id: workspaceId }
  store.write(touch => {
    for (let index = from; index < to; index++) {
      const words = `Step ${index}. ${'It works as it should, and nothing else moved. '.repeat(index % 7)}`
      const tool = { type: 'tool_call', title: 'Run', toolName: 'claude/Bash' }
      addEvent(
        store,
        build,
        index % 3 === 0
          ? { type: 'agent_note', title: words }
          : { ...tool, metadata: { args: { command: `step ${index}` }, result: words, isError: false } },
      )
    }
    touch({ workspaceId, entity: 'build', id })
  })
}

async function openBuild(id: string) {
  const { page } = await sample.open()
  await goTo(page, `/build/${id}`)
  await page.getByRole('textbox', { name: 'Message' }).waitFor()
  return page
}
const stream = (page: Page) => page.getByRole('region', { name: 'Conversation' })
/** The row at the pane's upper edge and where it stands, to the pixel. */
const reading = (page: Page) =>
  stream(page).evaluate(pane => {
    const edge = pane.getBoundingClientRect().top + 40
    const row = [...pane.querySelectorAll('[data-index]')].find(
      one => one.getBoundingClientRect().bottom > edge,
    )!
    return { text: row.textContent, top: Math.round(row.getBoundingClientRect().top) }
  })

/** What is read once the wheel has come to rest: it rolls on for a while. */
async function atRest(page: Page) {
  await stream(page).evaluate(async pane => {
    for (let still = 0, top = -1; still < 20; still = pane.scrollTop === top ? still + 1 : 0) {
      top = pane.scrollTop
      await new Promise(requestAnimationFrame)
    }
  })
  return reading(page)
}

const distanceFromEnd = (page: Page) =>
  stream(page).evaluate(pane => Math.round(pane.scrollHeight - pane.clientHeight - pane.scrollTop))

/** What is read a few pages further. On its way elsewhere, as to its end, the pane heeds no wheel. */
async function roll(page: Page, by: number) {
  await atRest(page)
  const from = await distanceFromEnd(page)
  await stream(page).hover()
  await page.mouse.wheel(0, by)
  await expect.poll(async () => Math.abs((await distanceFromEnd(page)) - from)).toBeGreaterThan(2000)
  return atRest(page)
}

test('a conversation of 5,000 rows opens at its end, and only what is in sight is on the page', async () => {
  const page = await openBuild(long)
  await page.getByText(`step ${LONG - 1}`).waitFor()
  const most = await stream(page).evaluate(async pane => {
    let rows = 0
    for (let step = 0; step < 100; step++) {
      pane.scrollTop -= 700
      await new Promise(requestAnimationFrame)
      rows = Math.max(rows, pane.querySelectorAll('[data-index]').length)
    }
    return rows
  })
  expect(most).toBeLessThan(60)
})

test('the row being read stays where it is, and is found again', async () => {
  const page = await openBuild(long)
  await page.getByText(`step ${LONG - 1}`).waitFor()
  const before = await roll(page, -3000)
  const end = await distanceFromEnd(page)
  happen(LONG, LONG + 20)
  await expect.poll(() => distanceFromEnd(page)).toBeGreaterThan(end)
  expect(await atRest(page)).toEqual(before)

  await goTo(page, `/build/${short}`)
  await heading(page, 'Small')
  await goTo(page, `/build/${long}`)
  await heading(page, 'Large')
  await expect.poll(() => reading(page)).toEqual(before)

  // What the reader unfolds at the end opens below them.
  await stream(page).focus()
  await page.keyboard.press('End')
  await expect.poll(() => distanceFromEnd(page)).toBe(0)
  const last = page.getByRole('button', { name: new RegExp(`step ${LONG + 17}`) })
  const top = async () => Math.round((await last.boundingBox())!.y)
  const closed = await top()
  await last.click()
  await expect.poll(() => distanceFromEnd(page)).toBeGreaterThan(0)
  await atRest(page)
  expect(await top()).toBe(closed)

  // At the end, what comes is followed.
  await stream(page).focus()
  await page.keyboard.press('End')
  await expect.poll(() => distanceFromEnd(page)).toBe(0)
  happen(LONG + 20, LONG + 33)
  await page.getByText(`step ${LONG + 32}`).waitFor()
})

test('what is selected over many pages is copied whole, and whoever searches finds the first words', async () => {
  const page = await openBuild(long)
  await page.context().grantPermissions(['clipboard-read', 'clipboard-write'])
  const copiedSteps = async () => {
    await page.keyboard.press('Control+c')
    const text = await page.evaluate(() => navigator.clipboard.readText())
    return [...text.matchAll(/Step (\d+)\./g)].map(([, step]) => Number(step))
  }
  /** Presses at the beginning of the first words in sight. */
  const press = async (modifiers: 'Shift'[] = []) => {
    const words = stream(page).getByText(/^Step \d+\./)
    const [x, y, step] = await words.evaluateAll(all => {
      const top = document.querySelector('[aria-label="Conversation"]')!.getBoundingClientRect().top
      const one = all.find(each => each.getBoundingClientRect().top > top)!
      const box = one.getBoundingClientRect()
      return [box.left + 1, box.top + 5, Number(/\d+/.exec(one.textContent)![0])]
    })
    if (modifiers.length > 0) await page.keyboard.down('Shift')
    await page.mouse.click(x!, y!)
    await page.keyboard.up('Shift')
    return step!
  }
  await roll(page, -9000)
  const last = await press()
  await roll(page, -6000)
  const first = await press(['Shift'])
  expect(last - first).toBeGreaterThan(60)
  const between = Array.from({ length: (last - first) / 3 }, (_, index) => first + index * 3)
  expect(await copiedSteps()).toEqual(between)

  expect(await stream(page).getByText('Step 0.').count()).toBe(0)
  await page.keyboard.press('Control+f')
  const longAgo = stream(page).getByText('Step 0.')
  await longAgo.waitFor({ state: 'attached' })
  // The browser's search scrolls in the middle of a frame.
  await longAgo.evaluate(words => new Promise(requestAnimationFrame).then(() => words.scrollIntoView()))
  await atRest(page)
  expect((await longAgo.boundingBox())!.y).toBeGreaterThan(0)
})

test('all that was said in an ordinary conversation is on the page soon after it opened', async () => {
  const page = await openBuild(ordinary)
  await stream(page).getByText('Step 0.').waitFor({ state: 'attached' })
  await expect.poll(() => distanceFromEnd(page)).toBe(0)
  expect(
    await stream(page)
      .getByText(/^Step \d+\./)
      .count(),
  ).toBe(67)
})

test('on the slow way up nothing jumps, and Tab goes on from what is in sight', async () => {
  const page = await openBuild(ordinary)
  await stream(page).getByText('Step 0.').waitFor({ state: 'attached' })
  await stream(page).getByText('Step 198.').click()
  await page.keyboard.press('Tab')
  expect(await distanceFromEnd(page)).toBeLessThan(700)

  await roll(page, -3000)
  const moves = await stream(page).evaluate(async pane => {
    const moves: number[] = []
    for (let step = 0; step < 100; step++) {
      const row = [...pane.querySelectorAll('[data-index]')].find(
        one => one.getBoundingClientRect().top > 200,
      )!
      const before = row.getBoundingClientRect().top
      pane.scrollTop -= 10
      await new Promise(requestAnimationFrame)
      await new Promise(requestAnimationFrame)
      moves.push(row.getBoundingClientRect().top - before)
    }
    return moves
  })
  expect(moves.filter(by => Math.abs(by - 10) > 2)).toEqual([])
})

test('who comes back when the window has forgotten a long conversation finds their place, and what a step brought', async () => {
  const { page } = await sample.open()
  await page.clock.install()
  await goTo(page, `/build/${long}`)
  // What came before its end follows.
  await expect
    .poll(async () => {
      await stream(page).focus()
      await page.keyboard.press('Home')
      return page.getByText('$ step 1', { exact: true }).isVisible()
    })
    .toBe(true)
  const before = await roll(page, 3000)
  await goTo(page, `/build/${short}`)
  await heading(page, 'Small')
  await page.clock.fastForward('15:00')
  await goTo(page, `/build/${long}`)
  await heading(page, 'Large')
  await expect.poll(() => reading(page)).toEqual(before)

  const step = stream(page)
    .getByRole('button', { name: /^\$ step \d+/ })
    .first()
  await step.click()
  await stream(page).getByText('It works as it should').first().waitFor()
})

test('an initiative of 2,000 events opens at its end, follows only there, and remembers the place', async () => {
  const { store } = sample.server.server.services
  const founder = caller(sample.server.server.services, SAMPLE_FOUNDER)
  const [workspace] = await founder.listWorkspaces()
  const { sessionId: id } = await founder.startMission({
    workspaceSlug: workspace!.slug,
    objective: 'Long way',
    withoutAgent: true,
  })
  const happens = (from: number, to: number) =>
    store.write(touch => {
      for (let index = from; index < to; index++)
        addEvent(
          store,
          { id, workspace_id: workspaceId },
          {
            type: index % 4 === 3 ? 'verdict' : 'tool_call',
            title: `Step ${index}. ${'It works as it should. '.repeat(index % 9)}`,
          },
        )
      touch({ workspaceId, entity: 'mission', id })
    })
  happens(0, 2000)
  const { page } = await sample.open()
  await goTo(page, `/initiatives/${id}`)
  await page.getByText('Step 1999').waitFor()
  await expect.poll(() => distanceFromEnd(page)).toBe(0)
  happens(2000, 2004)
  await page.getByText('Step 2003').waitFor()
  await expect.poll(() => distanceFromEnd(page)).toBe(0)
  // As a late font does: each row grows by less than it is measured to.
  await page.addStyleTag({ content: '[data-index] { padding-bottom: 0.4px }' })
  await expect.poll(() => distanceFromEnd(page)).toBe(0)

  const before = await roll(page, -3000)
  const end = await distanceFromEnd(page)
  happens(2004, 2024)
  await expect.poll(() => distanceFromEnd(page)).toBeGreaterThan(end)
  expect(await reading(page)).toEqual(before)
  await goTo(page, '/initiatives')
  await heading(page, 'Initiatives')
  await goTo(page, `/initiatives/${id}`)
  await heading(page, 'Long way')
  await expect.poll(() => reading(page)).toEqual(before)
})

test('two windows on one draft lose no word, and a reload keeps words and files', async () => {
  const one = await openBuild(short)
  const two = await one.context().newPage()
  await two.goto(one.url())
  const field = (page: Page) => page.getByRole('textbox', { name: 'Message' })
  await field(one).pressSequentially('First words')
  await expect.poll(() => field(two).inputValue()).toBe('First words')
  await field(two).press('End')
  await field(two).pressSequentially(', then more')
  await expect.poll(() => field(one).inputValue()).toBe('First words, then more')
  await one.getByLabel('Attach files').setInputFiles('README.md')
  await one.getByText('README.md').waitFor()
  await filesKept(one)
  await one.reload()
  await one.getByText('README.md').waitFor()
  await expect.poll(() => field(one).inputValue()).toBe('First words, then more')
})
