import { inWorkspace, signedIn } from '../trpc.ts'
import type { RunRow } from '../turns/run.ts'
import type { PlanUsage, RecentRun, TokenUse, UsageWindow } from './records.ts'

export const listRecentRuns = inWorkspace.query(({ ctx: { store, workspace } }): RecentRun[] =>
  store
    .all<RunRow>('SELECT * FROM runs WHERE workspace_id = ? ORDER BY rowid DESC LIMIT 20', workspace.id)
    .map(run => ({
      id: run.id,
      createdAt: run.created_at,
      provider: run.engine,
      triggerSource: run.trigger_source,
      status: run.status,
      exitReason: run.exit_reason,
      finishedAt: run.finished_at,
      error: run.error,
      tokens: run.tokens ? (JSON.parse(run.tokens) as TokenUse) : null,
    })),
)

const UNUSED = { usedPercent: 0, resetsAt: null }

/** The last reading that a turn brought along; none until there was one. A window that was reset since is empty. */
export const getPlanUsage = signedIn.query(({ ctx: { store, account } }): PlanUsage => {
  const readings = store.all<{ engine: string; windows: string }>(
    'SELECT engine, windows FROM plan_usage WHERE account_id = ?',
    account.id,
  )
  const hasReset = ({ resetsAt }: UsageWindow) => resetsAt !== null && new Date(resetsAt) <= store.now()
  const of = (engine: string) => {
    const reading = readings.find(one => one.engine === engine)
    if (!reading) return null
    const windows = JSON.parse(reading.windows) as UsageWindow[]
    return { windows: windows.map(window => (hasReset(window) ? { ...window, ...UNUSED } : window)) }
  }
  return { claude: of('claude'), codex: of('codex') }
})
