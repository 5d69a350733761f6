// Every route of the application, with records of the sample company where it has some.
import type { Store } from '../../packages/api-server/store/store.ts'

/** `:name` stands for the record that RECORDS finds. */
export const EVERY_ROUTE = `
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

/**
 * The kind is put into the SQL as it stands, so it must be a fixed word from this file. The order
 * by `rowid` makes it the first record of its kind on every run, not just one of them.
 */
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

/**
 * Fills each placeholder with an id from the store, wherever it stands: a name ends at the first
 * character that is no letter, digit or underscore, so `/observe/:observation/edit` keeps its end
 * and `/operations?case=:case` works in the query too. A route without placeholders comes back
 * unchanged.
 */
export const addressIn = (store: Store, route: string) =>
  route.replace(/:(\w+)/g, (_, name: string) => {
    // A name without a query is no error: `/automations/runs/:turn` becomes
    // `/automations/runs/none`, so the route is still opened, with a record that can't be found.
    if (!RECORDS[name]) return 'none'
    const found = store.get<{ id: string }>(RECORDS[name])
    // A query that finds nothing is an error, unlike a name without one. Otherwise a record lost
    // from the sample company would quietly turn its route into a test of the empty screen.
    if (!found) throw new Error(`The sample company has no ${name}.`)
    return found.id
  })
