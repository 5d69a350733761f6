import { builtInOf } from '@quorvane/operating-contracts'
import { supportSourcesInUse } from '../cases/import-cases.ts'
import { supportReviews } from '../cases/support-reviews.ts'
import { metricSource } from '../insights/metric-source.ts'
import { statusOf } from '../integrations/connection.ts'
import type { Store } from '../store/store.ts'
import { inWorkspace } from '../trpc.ts'
import { firstLine, lastReply } from '../turns/last-reply.ts'
import { type AutomationRow, configOf, IS_AUTOMATION } from './automation.ts'
import type { AutomationList, AutomationRecord } from './records.ts'
import { recentRunsOf } from './run-record.ts'
import { postProgram } from './templates.ts'

export const listAutomations = inWorkspace.query(({ ctx }): AutomationList => {
  const { store, workspace, mailsBriefs } = ctx
  const automations = store
    .all<AutomationRow>(
      `SELECT a.* FROM automations a WHERE a.workspace_id = ? AND ${IS_AUTOMATION} ORDER BY a.rowid`,
      workspace.id,
    )
    .map(row => automationRecord(store, row))
  return {
    automations,
    templates: { postProgram },
    sources: supportSourcesInUse(store, workspace.id).map(({ connection, name }) => ({
      id: connection.id,
      label: name,
      status: statusOf(connection),
    })),
    metricCatalog: (metricSource(store, workspace.id)?.metrics ?? []).map(({ id, label, group }) => ({
      id,
      label,
      group,
    })),
    supportReviews: supportReviews(store, workspace.id),
    latestReport: latestReport(store, automations),
    latestBrief: latestBrief(store, workspace.id),
    mailsBriefs,
  }
})

export function automationRecord(store: Store, row: AutomationRow): AutomationRecord {
  const recentRuns = recentRunsOf(store, row.id)
  const [latest] = recentRuns
  return {
    id: row.id,
    config: configOf(row),
    revision: row.revision,
    status: row.enabled ? 'Active' : 'Paused',
    nextRunAt: row.next_run_at,
    latestRun: latest ? { id: latest.id, status: latest.status, errorMessage: latest.errorMessage } : null,
    recentRuns,
  }
}

/** Of the founder's own agents or, while they have none, of those that came with the company. */
function latestReport(store: Store, automations: AutomationRecord[]): AutomationList['latestReport'] {
  const agents = automations.filter(({ config }) => builtInOf(config) !== 'brief')
  const own = agents.filter(({ config }) => builtInOf(config) === null)
  return latestOf(store, own) ?? latestOf(store, agents)
}

function latestOf(store: Store, agents: AutomationRecord[]): AutomationList['latestReport'] {
  const run = store.get<{ runId: string; title: string; finishedAt: string; conversation: string }>(
    `SELECT r.id AS runId, c.title, r.finished_at AS finishedAt, c.id AS conversation
     FROM runs r JOIN conversations c ON c.id = r.conversation_id
     WHERE c.subject_id IN (SELECT value FROM json_each(?)) AND r.status = 'Completed' ORDER BY r.rowid DESC LIMIT 1`,
    JSON.stringify(agents.map(({ id }) => id)),
  )
  if (!run) return null
  const { conversation, ...report } = run
  return { ...report, summary: firstLine(lastReply(store, conversation)) }
}

function latestBrief(store: Store, workspaceId: string): AutomationList['latestBrief'] {
  const brief = store.get<{ at: string; text: string }>(
    'SELECT created_at AS at, text FROM briefs WHERE workspace_id = ? ORDER BY rowid DESC LIMIT 1',
    workspaceId,
  )
  return brief ? { at: brief.at, summary: firstLine(brief.text) } : null
}
