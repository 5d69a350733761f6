import { builtInOf, counted, standsStill } from '@quorvane/operating-contracts'
import { timezoneOf } from '../../account/clock.ts'
import { IS_OPEN } from '../../builds/build-status.ts'
import { waitsFor } from '../../builds/may-begin.ts'
import { BUILDS, buildById } from '../../builds/own-record.ts'
import { needsFounder } from '../../cases/needs-founder.ts'
import { supportReviews } from '../../cases/support-reviews.ts'
import { nameOf } from '../../conversations/conversation.ts'
import { missionBoard } from '../../initiatives/board.ts'
import type { MissionSummary } from '../../initiatives/records.ts'
import { besidesFindings } from '../../observations/besides-findings.ts'
import { latestChecks } from '../../observations/next-check.ts'
import { IS_OBSERVATION, observationOf } from '../../observations/observation.ts'
import { standingOf } from '../../observations/standing.ts'
import type { CreativeRun } from '../../productions/records.ts'
import { restingRuns } from '../../productions/run-record.ts'
import { waitingLeads } from '../../sales/due-leads.ts'
import { missingPosts } from '../../social/missing-posts.ts'
import { publishingOf } from '../../social/publishing.ts'
import type { Store } from '../../store/store.ts'
import { localTime, shortened } from '../../text.ts'
import { troublesIn } from '../../troubles/list-troubles.ts'
import type { GivenSource } from '../../turns/given/given-source.ts'
import { lastReply } from '../../turns/last-reply.ts'
import { type AutomationRow, configOf, IS_AUTOMATION } from '../automation.ts'
import { waitingDecisions } from './waiting-decisions.ts'

const LISTED = 40

/** Only the networks know who waits now: what is kept here is from when somebody last looked. */
const ON_NETWORKS =
  'People on social networks who wait for the founder, who finds them under Growth:\n- read_social_inbox with onlyWaiting asks the networks, and names them'

/** Where the company's work stands, for agents that report on it or look after it. */
export const companySituation: GivenSource = (store, { workspace_id, subject_id }) => {
  const timezone = timezoneOf(store, workspace_id)
  const clock = (at: string) => localTime(at, timezone)
  const board = missionBoard(store, workspace_id).slice(0, LISTED)
  const builds = store.all<{
    id: string
    title: string | null
    objective: string
    status: string | null
    at: string
  }>(
    `SELECT b.id, b.title, b.objective, r.status, ifnull(r.finished_at, r.created_at) AS at
     FROM ${BUILDS} LEFT JOIN runs r ON r.rowid = (SELECT max(rowid) FROM runs WHERE conversation_id = b.id)
     WHERE b.workspace_id = ? AND ${IS_OPEN} ORDER BY b.changed DESC LIMIT ${LISTED}`,
    workspace_id,
  )
  const sections = [
    list(
      'Waiting for the founder, who finds it all under Decisions',
      waitingDecisions(store, workspace_id, clock),
    ),
    list('What else only the founder can do, and finds under Home', [
      ...board.flatMap(leftToFounder),
      ...customersWaiting(store, workspace_id),
    ]),
    list(
      'What stands still until it is mended, which the founder finds under Home',
      troublesIn(store, workspace_id).map(({ title, detail, route }) => `[${title}](${route}): ${detail}`),
    ),
    list(
      'Films that go on only with the founder, who finds them under Video',
      restingRuns(store, workspace_id, LISTED).map(restsFor),
    ),
    list('Leads that wait for the founder, who finds them under Sales', waitingLeads(store, workspace_id)),
    ...(publishingOf(store, workspace_id)
      ? [
          list(
            'Posts that networks didn’t take, which the founder can publish again under Growth',
            missingPosts(store, workspace_id, clock),
          ),
          ON_NETWORKS,
        ]
      : []),
    list(
      'Initiatives and talks, the last changed first',
      board.map(
        row => `[${nameOf(row)}](/initiatives/${row.id}), changed ${clock(row.updatedAt)}: ${stateOf(row)}`,
      ),
    ),
    list(
      'Open Builds',
      builds.map(build => {
        const { id, status, at } = build
        if (status) return `${nameOf(build)}: latest turn ${status}, ${clock(at)}`
        const before = waitsFor(store, buildById(store, id))
        return `${nameOf(build)}: ${before.length ? `begins after ${before.join(', ')}` : 'has not begun'}`
      }),
    ),
    list('Observations', observed(store, workspace_id, clock)),
    list('What the founder’s other agents last reported', reported(store, workspace_id, subject_id, clock)),
  ]
  return {
    text: `# Where the company’s work stands\n${sections.join('\n\n')}`,
    sources: [
      {
        kind: 'workspace_state',
        ref: 'board',
        includedWhy: 'Decisions, initiatives, Builds and observations',
        state: 'current',
      },
    ],
  }
}

const list = (title: string, lines: string[]) =>
  lines.length ? `${title}:\n${lines.map(line => `- ${line}`).join('\n')}` : `${title}: nothing.`

const restsFor = ({ id, brief, nextAction, lastError, lastReply, programId }: CreativeRun) =>
  [
    `[${brief.title}](/video/runs/${id}): ${nextAction ?? lastError ?? 'Resume the production, or pause it.'}`,
    nextAction && programId && 'Its series begins no other film before.',
    lastReply && `Its agent last said: ${lastReply.slice(0, 200)}`,
  ]
    .filter(Boolean)
    .join(' ')

/** What the watched measures say, each observation by its latest check, and which the founder has yet to start. */
const observed = (store: Store, workspaceId: string, clock: (at: string) => string) =>
  store
    .all<AutomationRow>(
      `SELECT * FROM automations WHERE workspace_id = ? AND ${IS_OBSERVATION}
         AND json_extract(config, '$.observation.status') IN ('active', 'planned') ORDER BY rowid DESC LIMIT ${LISTED}`,
      workspaceId,
    )
    .flatMap(row => {
      const config = observationOf(row)
      if (config.observation.status === 'planned')
        return `[${config.name}](/observe/${row.id}): not started; nothing is read before the founder starts it`
      const check = standingOf(latestChecks(store, row.id), config)
      const reason = check?.attention.reason
      const found = [
        check
          ? `${clock(check.checkedAt)}: ${check.overall.replaceAll('_', ' ')}`
          : 'no check has found anything yet',
        check?.headline,
        reason && `needs a look: ${reason}`,
        ...besidesFindings(store, row, check),
      ]
      return `[${config.name}](/observe/${row.id}), ${found.filter(Boolean).join('; ')}`
    })

/**
 * What agents found by the clock or on an event stands nowhere else; each knows its own. Of each the latest report, and all
 * since the run before this one: an agent that works on events may have had several. Support's findings stand in its cases.
 */
const reported = (
  store: Store,
  workspaceId: string,
  own: string | null | undefined,
  clock: (at: string) => string,
) =>
  store
    .all<AutomationRow & { runId: string; conversation: string; at: string }>(
      `SELECT * FROM (
         SELECT a.*, r.id AS runId, c.id AS conversation, r.finished_at AS at, max(r.rowid) AS latest,
           row_number() OVER (PARTITION BY a.id ORDER BY max(r.rowid) DESC) AS nth
         FROM automations a JOIN conversations c ON c.subject_id = a.id
           JOIN runs r ON r.conversation_id = c.id AND r.status = 'Completed'
         WHERE a.workspace_id = ? AND ${IS_AUTOMATION} GROUP BY c.id)
       WHERE nth = 1 OR at > (SELECT created_at FROM conversations WHERE subject_id = ? ORDER BY rowid DESC LIMIT 1, 1)
       ORDER BY nth > 1, latest DESC LIMIT ${LISTED}`,
      workspaceId,
      own ?? null,
    )
    .filter(row => row.id !== own && !['support', 'brief'].includes(builtInOf(configOf(row)) ?? ''))
    .map(
      row =>
        `[${configOf(row).name}](/automations/runs/${row.runId}), ${clock(row.at)}: ${shortened(lastReply(store, row.conversation) ?? '', 600)}`,
    )

/** What the support agent found, and how many more wait, as while it is off or at work on them. */
function customersWaiting(store: Store, workspaceId: string): string[] {
  const reviews = supportReviews(store, workspaceId)
  const { count } = store.get<{ count: number }>(
    `SELECT count(*) AS count FROM cases c WHERE workspace_id = ? AND ${needsFounder('c')}`,
    workspaceId,
  )!
  const others = count - reviews.length
  return [
    ...reviews.map(
      ({ runId, title, summary }) => `[${title}](/automations/runs/${runId}), a customer’s case: ${summary}`,
    ),
    ...(others
      ? [
          `[${counted(others, 'case')} of customers](/operations) that the support agent has no findings on yet; read_cases names them`,
        ]
      : []),
  ]
}

/** None of it is decided, so it stands in no queue. */
function leftToFounder(row: MissionSummary): string[] {
  if (row.stage === 'Resolved' || row.stage === 'Abandoned') return []
  const asks = row.latestRun?.status === 'AwaitingInput' && !row.pendingPrompts
  const reviews = row.tasks?.waiting
  const named = [
    asks && 'answer its agent, which can’t go on before',
    ...row.buildsAwaitingReply.map(({ title }) => `answer its Build “${title}”`),
    reviews && `review what was built for ${reviews === 1 ? 'a task' : `${reviews} tasks`}`,
    ...row.ownTasks.map(({ title }) => `do their own task “${title}”`),
  ].filter(Boolean)
  if (!named.length && !row.pendingDecisions && standsStill(row))
    named.push('say how to go on: its plan isn’t done, and nothing is under way')
  return named.map(what => `[${nameOf(row)}](/initiatives/${row.id}): ${what}`)
}

const stateOf = (row: MissionSummary) =>
  [
    row.stage,
    row.tasks && `${row.tasks.done} of ${row.tasks.total} tasks done, ${row.tasks.blocked} blocked`,
    row.latestRun?.status === 'Failed' && `latest turn failed: ${row.latestRun.errorMessage}`,
    row.lastReply && `last said: ${row.lastReply.slice(0, 200)}`,
  ]
    .filter(Boolean)
    .join('; ')
