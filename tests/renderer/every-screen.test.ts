// Every route of the application, with records of the sample company where it has some.
import { afterAll, beforeAll, expect, test } from 'vitest'
import { goTo, type Sample, startSample } from './sample-window.ts'

/** `:name` stands for the record that RECORDS finds. */
const ROUTES = `
  /decisions /brief /brief/:brief /notifications
  /initiatives /initiatives/new /initiatives/:initiative /initiatives/:planned/plan/:plan /artifacts/:artifact
  /company /company/discussions /connect /setup
  /settings/general /settings/codebases /settings/integrations /settings/agents /settings/creative
  /settings/ad-spend
  /build /build/:build /design
  /assets /assets/new /video /video/runs/:run /video/:video
  /growth /growth/programs/:program /growth/posts/new /growth/posts/:post /growth/inbox/:thread /growth/ads/new
  /sales /sales/:lead /product /product/new /product/:task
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
  task: 'SELECT id FROM work_items LIMIT 1',
}

/** A normal window, a small one, and 200 % zoom. */
const SIZES = [
  { width: 1240, height: 720 },
  { width: 900, height: 640 },
  { width: 620, height: 360 },
]
const PIECES = 4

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

test.concurrent.each(Array.from({ length: PIECES }, (_, piece) => piece))(
  'every screen opens, and none is wider than its window (piece %i)',
  async piece => {
    const { page, failures } = await sample.open({ colorScheme: piece % 2 ? 'dark' : 'light' })
    const main = page.getByRole('main')
    for (const route of ROUTES.filter((_, index) => index % PIECES === piece)) {
      // The one screen that every other can be told from.
      await goTo(page, '/')
      await main.getByRole('heading', { level: 1, name: 'CIC', exact: true }).waitFor()
      await goTo(page, addressOf(route))
      const title = main.getByRole('heading', { level: 1 }).filter({ hasNotText: /^CIC$/ }).last()
      await title.waitFor().catch(() => {
        throw new Error(`${route} shows no heading`)
      })
      expect([route, await title.innerText()]).not.toEqual([route, 'This screen stopped working'])
      for (const size of SIZES) {
        await page.setViewportSize(size)
        // What the pane cuts off at its side can't be reached: it scrolls only downwards.
        const overflow = await page.evaluate(() =>
          [document.documentElement, document.querySelector('main')!].map(
            element => element.scrollWidth - element.clientWidth,
          ),
        )
        expect([route, size.width, ...overflow]).toEqual([route, size.width, 0, 0])
      }
    }
    expect(failures).toEqual([])
  },
)
