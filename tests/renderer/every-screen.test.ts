// Every route of the application, with records of the sample company where it has some.
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Sample, startSample } from './sample-window.ts'

/** `:name` stands for the record that RECORDS finds. */
const ROUTES = `
  /decisions /brief /brief/:brief /notifications
  /initiatives /initiatives/new /initiatives/:initiative /initiatives/:planned/plan/:plan /artifacts/:artifact
  /initiatives?view=closed /initiatives/:designed /initiatives/:closing /initiatives/:discussion /artifacts/:handoff
  /company /company/discussions /connect /setup
  /settings/general /settings/codebases /settings/integrations /settings/agents /settings/creative
  /settings/ad-spend
  /build /build/:build /design
  /assets /assets/new /video /video/runs/:run /video/:video
  /growth /growth?tab=inbox /growth?tab=results /growth?tab=programs /growth/programs/none /growth/programs/:program
  /growth/posts/new /growth/posts/:post /growth/inbox/:thread /growth/ads/new
  /sales /sales?tab=board /sales?tab=leads /sales?tab=insights /sales?tab=audiences /sales?lead=:lead /sales/pipeline
  /sales/new /sales/:lead /sales/:audience /product /product/new /product/:task
  /insights /observe /observe/new /observe/:observation/edit /observe/:observation
  /automations /automations/new /automations/:automation /automations/runs/:turn
  /operations /operations/notes /operations?case=:case
`
  .trim()
  .split(/\s+/)

const conversation = (kind: string) =>
  `SELECT id FROM conversations WHERE kind = '${kind}' ORDER BY rowid LIMIT 1`

/** Whoever gives the sample company further records names them here; a route without any shows what is missing. */
const RECORDS: Record<string, string> = {
  initiative: conversation('initiative'),
  build: conversation('build'),
  planned: `SELECT mission_id AS id FROM actions WHERE type = 'approve_initiative_plan' AND status = 'Pending'`,
  plan: `SELECT id FROM actions WHERE type = 'approve_initiative_plan' AND status = 'Pending'`,
  artifact: 'SELECT id FROM artifacts LIMIT 1',
  handoff: `SELECT id FROM artifacts WHERE type = 'studio_design_handoff' LIMIT 1`,
  designed: `SELECT mission_id AS id FROM design_jobs WHERE status = 'review'`,
  closing: 'SELECT id FROM initiatives WHERE closing_review IS NOT NULL',
  discussion: conversation('discussion'),
  observation: 'SELECT automation_id AS id FROM observation_checks WHERE record IS NOT NULL LIMIT 1',
  lead: `SELECT id FROM sales_records WHERE kind = 'lead' LIMIT 1`,
  case: 'SELECT id FROM cases LIMIT 1',
  video: 'SELECT id FROM video_projects',
  task: 'SELECT id FROM work_items LIMIT 1',
  thread: `SELECT id FROM inbox_threads WHERE kind = 'comments'`,
  post: 'SELECT id FROM social_posts LIMIT 1',
  program: `SELECT id FROM content_programs WHERE state = 'active'`,
  run: 'SELECT id FROM creative_runs LIMIT 1',
  audience: `SELECT id FROM sales_records WHERE kind = 'audience'`,
}

/** A normal window, a small one, and 200 % zoom. */
const SIZES = [
  { width: 1240, height: 720 },
  { width: 900, height: 640 },
  { width: 620, height: 360 },
]

let sample: Sample
beforeAll(async () => {
  sample = await startSample()
})
afterAll(() => sample?.close())

const addressOf = (route: string) =>
  route.replace(/:(\w+)/g, (_, name: string) => {
    if (!RECORDS[name]) return 'none'
    const found = sample.server.server.services.store.get<{ id: string }>(RECORDS[name])
    if (!found) throw new Error(`The sample company has no ${name}.`)
    return found.id
  })

/** Goes to a route by way of home, so that its title can't be that of the screen before; answers the title. */
const open = (page: Page, route: string) =>
  page.evaluate(async to => {
    const titleAt = async (hash: string, isHome: boolean) => {
      location.hash = hash
      for (let tries = 0; tries < 2_500; tries++) {
        const title = [...document.querySelectorAll<HTMLElement>('main h1')].at(-1)?.textContent
        if (title && (title === 'CIC') === isHome) return title
        await new Promise(done => setTimeout(done, 20))
      }
      return null
    }
    await titleAt('/', true)
    return titleAt(to, false)
  }, route)

/** Windows that no test uses now; to open a new one for each route takes most of the time. */
const free: Awaited<ReturnType<Sample['open']>>[] = []
let opened = 0

test.concurrent.each(ROUTES)('%s opens, and is never wider than its window', async route => {
  const window = free.pop() ?? (await sample.open({ colorScheme: opened++ % 2 ? 'dark' : 'light' }))
  const { page, failures } = window
  const title = await open(page, addressOf(route))
  expect(title).toMatch(/^(?!This screen stopped working)./)
  for (const size of SIZES) {
    await page.setViewportSize(size)
    // What the pane cuts off at its side can't be reached: it scrolls only downwards.
    const overflow = await page.evaluate(() =>
      [document.documentElement, document.querySelector('main')!].map(
        element => element.scrollWidth - element.clientWidth,
      ),
    )
    expect([size.width, ...overflow]).toEqual([size.width, 0, 0])
  }
  expect(failures).toEqual([])
  free.push(window)
})

test('the composer of Growth leaves a post’s “Approve” in sight', async () => {
  const { page } = free.pop() ?? (await sample.open())
  await open(page, '/growth')
  await page.getByText('No social account is connected').waitFor()
  for (const width of [1100, 900]) {
    await page.setViewportSize({ width, height: 760 })
    const approve = (await page.getByRole('button', { name: 'Approve' }).boundingBox())!
    const composer = (await page.getByRole('region', { name: 'New Growth conversation' }).boundingBox())!
    expect(approve.y + approve.height).toBeLessThan(composer.y)
  }
})
