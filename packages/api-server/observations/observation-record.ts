import type { AutomationRow } from '../automations/automation.ts'
import { runsOf } from '../automations/run-record.ts'
import type { Context } from '../context.ts'
import { type ConversationRow, conversationById, nameOf } from '../conversations/conversation.ts'
import { metricSource } from '../insights/metric-source.ts'
import { hindrance } from '../runner/hindrance.ts'
import type { Store } from '../store/store.ts'
import { judged, latestChecks } from './next-check.ts'
import { type CheckRow, observationOf, readingsOf } from './observation.ts'
import type { ObservationCheck, ObservationReading, ObservationRecord, ObservationRun } from './records.ts'

type Reader = Pick<Context, 'store' | 'runners'> & { account: { id: string } }

export function observationRecord(reader: Reader, row: AutomationRow): ObservationRecord {
  const { store } = reader
  const config = observationOf(row)
  const checks = latestChecks(store, row.id)
  const latestRun = latestRunOf(reader, row.id)
  const mission = config.observation.missionId ? conversationById(store, config.observation.missionId) : null
  return {
    id: row.id,
    config,
    latestCheck: checks[0] ?? null,
    latestRun,
    currentRun: latestRun && isUnderWay(latestRun) ? latestRun : null,
    readings: latestReadingsOf(store, checks, config),
    nextCheckAt: row.next_run_at,
    sourceAvailable: metricSource(store, row.workspace_id) !== null,
    mission: mission && { id: mission.id, title: nameOf(mission) },
  }
}

const isUnderWay = ({ status }: ObservationRun) => ['Queued', 'Running', 'Waiting'].includes(status)

function latestRunOf(reader: Reader, observationId: string): ObservationRun | null {
  const talk = reader.store.get<ConversationRow>(
    `SELECT c.* FROM runs r JOIN conversations c ON c.id = r.conversation_id
     WHERE c.automation_id = ? ORDER BY r.rowid DESC LIMIT 1`,
    observationId,
  )
  return talk ? runsIn(reader, talk).at(-1)! : null
}

export const runsIn = ({ store, runners, account }: Reader, talk: ConversationRow): ObservationRun[] =>
  runsOf(store, talk, !hindrance(runners.deviceOf(account.id, talk))).map(
    ({ id, status, createdAt, errorMessage, transcript }) => ({
      id,
      status,
      createdAt,
      errorMessage,
      transcript,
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
    const state = check.findings.find(finding => finding.measureId === id)?.state
    return [state ? { ...reading, state } : reading]
  })
}
