import type { AutomationRow } from '../automations/automation.ts'
import { runsOf } from '../automations/run-record.ts'
import type { Context } from '../context.ts'
import { type ConversationRow, conversationById, nameOf } from '../conversations/conversation.ts'
import { metricSource } from '../insights/metric-source.ts'
import { hindrance } from '../runner/hindrance.ts'
import type { Store } from '../store/store.ts'
import { activeMeasures, judged, latestChecks } from './next-check.ts'
import { type CheckRow, observationOf, readingsOf } from './observation.ts'
import type {
  FindingState,
  ObservationCheck,
  ObservationConfig,
  ObservationReading,
  ObservationRecord,
  ObservationRun,
} from './records.ts'
import { standingOf } from './standing.ts'

export type Reader = Pick<Context, 'store' | 'runners'> & { account: { id: string } }

export function observationRecord(reader: Reader, row: AutomationRow): ObservationRecord {
  const { store } = reader
  const config = observationOf(row)
  const checks = latestChecks(store, row.id)
  const latestRun = latestRunOf(reader, row.id)
  const initiative = config.observation.missionId
    ? conversationById(store, config.observation.missionId)
    : null
  const readings = latestReadingsOf(store, checks, config)
  return {
    id: row.id,
    config,
    latestCheck: standingOf(checks, config),
    latestRun,
    currentRun: latestRun && isUnderWay(latestRun) ? latestRun : null,
    readings,
    nextCheckAt: row.next_run_at,
    sourceAvailable:
      metricSource(store, row.workspace_id)?.status === 'Active' && !hasFailed(config, readings),
    mission: initiative && { id: initiative.id, title: nameOf(initiative) },
  }
}

/** Whether the source of a measure gave nothing at all when it was last asked. */
const hasFailed = (config: ObservationConfig, readings: ObservationReading[]) =>
  activeMeasures(config).some(
    ({ id, metricId }) =>
      metricId && readings.some(one => one.measureId === id && one.sourceError && !one.reading),
  )

const isUnderWay = ({ status }: ObservationRun) => ['Queued', 'Running', 'Waiting'].includes(status)

function latestRunOf(reader: Reader, observationId: string): ObservationRun | null {
  const talk = reader.store.get<ConversationRow>(
    `SELECT c.* FROM runs r JOIN conversations c ON c.id = r.conversation_id
     WHERE c.subject_id = ? ORDER BY r.rowid DESC LIMIT 1`,
    observationId,
  )
  return talk ? runsIn(reader, talk).at(-1)! : null
}

export const runsIn = ({ store, runners, account }: Reader, talk: ConversationRow): ObservationRun[] =>
  runsOf(store, talk, !hindrance(runners.deviceOf(account.id, talk))).map(
    ({ id, status, createdAt, errorMessage, transcript }, _, [check]) => ({
      id,
      ...(id !== check!.id && { about: check!.id }),
      status,
      createdAt,
      errorMessage,
      // Unlike others, its room doesn’t take the answer itself.
      transcript:
        status === 'Waiting'
          ? { ...transcript, activity: `${transcript.activity} under Decisions` }
          : transcript,
    }),
  )

/** What the last check that read a measure read and found. */
function latestReadingsOf(
  store: Store,
  checks: ObservationCheck[],
  { observation: { measures } }: ObservationRecord['config'],
): ObservationReading[] {
  const byRun = new Map<string, ObservationReading[]>()
  const readingsIn = (runId: string) => {
    const known = byRun.get(runId)
    if (known) return known
    const row = store.get<CheckRow>('SELECT * FROM observation_checks WHERE run_id = ?', runId)!
    const readings = readingsOf(row)
    byRun.set(runId, readings)
    return readings
  }
  return measures.flatMap(({ id }) => {
    const check = checks.find(check => judged(check, id))
    const reading = check && readingsIn(check.runId).find(one => one.measureId === id)
    if (!reading) return []
    const state: FindingState | undefined = check.sourceErrors.some(error => error.measureId === id)
      ? 'measurement_failed'
      : check.findings.find(finding => finding.measureId === id)?.state
    return [state ? { ...reading, state } : reading]
  })
}
