import { timezoneOf } from '../../automations/schedule.ts'
import { nameOf } from '../../conversations/conversation.ts'
import { missionBoard } from '../../initiatives/board.ts'
import type { MissionSummary } from '../../initiatives/records.ts'
import type { Store } from '../../store/store.ts'
import { localTime, shortened } from '../../text.ts'
import type { GivenSource } from './given.ts'
import { waitingDecisions } from './waiting-decisions.ts'

const LISTED = 40

/** Where the company's work stands, for agents that report on it or look after it. */
export const companySituation: GivenSource = (store, { id, kind, workspace_id }) => {
  if (kind !== 'automation') return null
  const timezone = timezoneOf(store, workspace_id)
  const clock = (at: string) => localTime(at, timezone)
  const board = missionBoard(store, workspace_id).slice(0, LISTED)
  const builds = store.all<{
    id: string
    title: string | null
    objective: string
    status: string
    at: string
  }>(
    `SELECT b.title, b.objective, r.status, ifnull(r.finished_at, r.created_at) AS at
     FROM conversations b JOIN runs r ON r.rowid = (SELECT max(rowid) FROM runs WHERE conversation_id = b.id)
     WHERE b.workspace_id = ? AND b.kind = 'build' AND b.completed_at IS NULL ORDER BY b.changed DESC LIMIT ${LISTED}`,
    workspace_id,
  )
  const earlier = previousRun(store, id)
  const sections = [
    `It is ${clock(store.now().toISOString())} (${timezone}).`,
    list(
      'Waiting for the founder, who finds it all under Decisions',
      waitingDecisions(store, workspace_id, clock),
    ),
    list(
      'Initiatives and talks, the last changed first',
      board.map(
        row => `[${nameOf(row)}](/initiatives/${row.id}), changed ${clock(row.updatedAt)}: ${stateOf(row)}`,
      ),
    ),
    list(
      'Open Builds',
      builds.map(build => `${nameOf(build)}: latest turn ${build.status}, ${clock(build.at)}`),
    ),
    earlier && `# What your run before this one said, ${clock(earlier.at)}\n${shortened(earlier.text, 6000)}`,
  ]
  return {
    text: `# Where the company’s work stands\n${sections.filter(Boolean).join('\n\n')}`,
    sources: [
      {
        kind: 'workspace_state',
        ref: 'board',
        includedWhy: 'Decisions, initiatives and Builds',
        state: 'current',
      },
      ...(earlier
        ? [
            {
              kind: 'history',
              ref: `run:${earlier.id}`,
              includedWhy: 'The run before this one',
              state: 'current',
            },
          ]
        : []),
    ],
  }
}

const list = (title: string, lines: string[]) =>
  lines.length ? `${title}:\n${lines.map(line => `- ${line}`).join('\n')}` : `${title}: nothing.`

/** What the same automation said last in its latest other conversation that came to an end. */
const previousRun = (store: Store, conversationId: string) =>
  store.get<{ id: string; text: string; at: string }>(
    `SELECT r.id, m.content AS text, m.updated_at AS at
     FROM conversations this JOIN conversations c ON c.automation_id = this.automation_id AND c.rowid < this.rowid
       JOIN runs r ON r.conversation_id = c.id AND r.status = 'Completed'
       JOIN messages m ON m.run_id = r.id AND m.role = 'Agent'
     WHERE this.id = ? ORDER BY c.rowid DESC, m.rowid DESC LIMIT 1`,
    conversationId,
  )

const stateOf = (row: MissionSummary) =>
  [
    row.stage,
    row.tasks && `${row.tasks.done} of ${row.tasks.total} tasks done, ${row.tasks.blocked} blocked`,
    row.latestRun?.status === 'Failed' && `latest turn failed: ${row.latestRun.errorMessage}`,
    row.lastReply && `last said: ${shortened(row.lastReply, 200)}`,
  ]
    .filter(Boolean)
    .join('; ')
