// The Build that mends a verified bug. The founder approves it, unless the support agent may start so many a day.
import { dayIn, startBuildAction, startOfDay } from '@quorvane/operating-contracts'
import { timezoneOf } from '../account/clock.ts'
import { automationOf, configOf } from '../automations/automation.ts'
import { IS_OPEN, LATEST_STATUS } from '../builds/build-status.ts'
import { openBuildOf } from '../builds/one-at-a-time.ts'
import { BUILDS, type OwnRecord } from '../builds/own-record.ts'
import type { Services } from '../context.ts'
import type { ConversationRow } from '../conversations/conversation.ts'
import { addLink } from '../conversations/links.ts'
import { decide } from '../decisions/decide-action.ts'
import { propose } from '../decisions/propose.ts'
import type { ActionStatus } from '../decisions/records.ts'
import { Refusal } from '../refusal.ts'
import type { Store, Touch } from '../store/store.ts'
import { documentOf, type WorkRow } from '../work/work-rows.ts'
import { workingDirectoriesOf } from '../workspaces/working-directories.ts'
import type { CaseFinding } from './records.ts'

export const PULL_REQUEST = 'The change stands in a pull request of its own.'

interface Allowance {
  dailyLimit: number
  /** How many of today's are left, by the founder's clock. */
  left: number
}

/** The Builds that the support agent may start unasked; null where the founder approves each. */
export function bugBuildsOf(store: Store, conversation: ConversationRow): Allowance | null {
  const agent = automationOf(store, conversation)
  const config = agent && configOf(agent)
  const allowed = config?.kind === 'reactive' && config.support?.bugBuilds
  if (!allowed) return null
  const timezone = timezoneOf(store, conversation.workspace_id)
  const started = store.get<{ count: number }>(
    `SELECT count(*) AS count FROM links l JOIN conversations c ON c.id = l.conversation_id
     WHERE c.subject_id = ? AND l.kind = 'build' AND l.created_at >= ?`,
    conversation.subject_id,
    startOfDay(dayIn(store.now(), timezone), timezone).toISOString(),
  )!.count
  return { dailyLimit: allowed.dailyLimit, left: allowed.dailyLimit - started }
}

type BugBuild = NonNullable<CaseFinding['bugBuild']>

const routeOf = (buildId: string) => `/build/${encodeURIComponent(buildId)}`

/** How the Build of a bug stands at this moment; none where nobody asked for one. */
export function bugBuildOf(
  store: Store,
  { id, workspace_id }: Pick<WorkRow, 'id' | 'workspace_id'>,
): { isOpen: boolean; told: BugBuild } | null {
  const proposal = store.get<{ status: ActionStatus }>(
    `SELECT status FROM actions WHERE workspace_id = ? AND type = ? AND payload ->> 'workItemId' = ?
     ORDER BY rowid DESC LIMIT 1`,
    workspace_id,
    startBuildAction.type,
    id,
  )
  if (proposal?.status === 'Pending')
    return { isOpen: true, told: { state: 'proposed', route: '/decisions' } }
  const build = store.get<OwnRecord & { id: string }>(
    'SELECT * FROM builds WHERE task_id = ? ORDER BY rowid DESC LIMIT 1',
    id,
  )
  if (build) {
    const note = build.completed_at ? 'Complete' : build.cancelled_at ? 'Cancelled' : undefined
    return { isOpen: !note, told: { state: 'started', route: routeOf(build.id), ...(note && { note }) } }
  }
  return proposal?.status === 'Rejected'
    ? { isOpen: false, told: { state: 'failed', note: 'You rejected it.' } }
    : null
}

/**
 * Why the founder rejected the Builds of bugs that have none, by the ids of their work. Read at once: a look through all
 * that was ever proposed, for each work, would hold up everybody.
 */
export const rejectedBuilds = (store: Store, workspaceId: string) =>
  new Map(
    store
      .all<{ id: string; status: ActionStatus; reason: string | null }>(
        `SELECT payload ->> 'workItemId' AS id, status, rejection_reason AS reason, max(rowid) FROM actions
         WHERE workspace_id = ? AND type = ? GROUP BY 1
         HAVING NOT EXISTS (SELECT 1 FROM builds WHERE task_id = payload ->> 'workItemId')`,
        workspaceId,
        startBuildAction.type,
      )
      .flatMap(({ id, status, reason }) => (status === 'Rejected' && reason ? [[id, reason]] : [])),
  )

/** Its agent has ended its turn, and no initiative looks after it: what the Build left unmended, nobody mends. */
export const hasDelivered = (store: Store, workItemId: string) =>
  !!store.get(
    `SELECT 1 FROM ${BUILDS} JOIN work_items w ON w.id = own.task_id AND w.mission_id IS NULL
     WHERE w.id = ? AND ${IS_OPEN} AND ${LATEST_STATUS} = 'Completed'`,
    workItemId,
  )

interface Bug {
  /** The investigation. */
  conversation: ConversationRow
  item: WorkRow
  allowance: Allowance | null
  /** Where the agent found it. */
  workingDirectory: string | undefined
}

export function buildBug(
  services: Services,
  accountId: string,
  touch: Touch,
  { conversation, item, allowance, workingDirectory: found }: Bug,
): BugBuild {
  const { store } = services
  const { title, description, outcome, acceptanceCriteria } = documentOf(item)
  const folders = workingDirectoriesOf(store, item.workspace_id)
  if (found && !folders.includes(found))
    throw new Refusal('BAD_REQUEST', `The company’s folders are: ${folders.join(', ') || 'none'}.`)
  const workingDirectory = found ?? folders[0] ?? null
  const place = { workspaceId: item.workspace_id, missionId: null }
  const brief = { workItemId: item.id, title, description, outcome, acceptanceCriteria, workingDirectory }
  const { id: actionId, actionHash } = propose(services, touch, place, startBuildAction, brief)
  const proposed = (note?: string) => ({
    state: 'proposed' as const,
    route: '/decisions',
    ...(note && { note }),
  })

  if (!allowance) return proposed()
  if (allowance.left <= 0) return proposed(`Today’s limit is reached: ${allowance.dailyLimit}.`)
  if (!workingDirectory) return proposed('The workspace has no working folder yet.')
  if (!found && folders.length > 1)
    return proposed('The company has several working folders. Look whether it is the right one.')
  try {
    decide(services, accountId, { actionId, decision: 'approve', expectedActionHash: actionHash })
  } catch (cause) {
    if (cause instanceof Refusal) return proposed(cause.message)
    throw cause
  }
  const id = openBuildOf(store, item.id)!
  addLink(store, conversation, { kind: 'build', ref: id, title })
  return { state: 'started', route: routeOf(id) }
}
