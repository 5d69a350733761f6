import { z } from 'zod'
import { conversationById } from '../conversations/conversation.ts'
import { automationsOf } from '../initiatives/setup-items.ts'
import { idOf } from '../store/record-id.ts'
import type { Store } from '../store/store.ts'
import { inWorkspace } from '../trpc.ts'
import { judged, latestChecks } from './next-check.ts'
import { type CheckRow, checkOf, findObservation, MISSION } from './observation.ts'
import { observationRecord, type Reader, runsIn } from './observation-record.ts'
import type { ObservationCheck, ObservationConfig, ObservationDetail, ObservationRun } from './records.ts'
import { startOfToday } from './save-observation.ts'

const PAGE = 20

export const getObservation = inWorkspace
  .input(
    z.object({
      id: idOf('automations'),
      /** The `nextCursor` of the checks before. */
      cursor: z
        .string()
        .regex(/^\d{1,15}$/, 'This page is not known.')
        .meta({ record: [], examples: ['1000'] })
        .optional(),
    }),
  )
  .query(({ ctx, input: { id, cursor } }): ObservationDetail => {
    const { store, workspace } = ctx
    const row = findObservation(store, workspace, id)
    const { mission, config, ...record } = observationRecord(ctx, row)
    const checks = checksBefore(store, id, cursor)
    return {
      ...record,
      config: startable(store, config),
      runs: runsBeside(ctx, id, checks.nextCursor, cursor),
      checks,
      measureChecks: measureChecks(latestChecks(store, id), config.observation.measures),
      mission: mission && { ...mission, ...missionState(store, mission.id, id) },
    }
  })

/** Whoever opens what was planned without a day can start it at once: today. */
function startable(store: Store, config: ObservationConfig): ObservationConfig {
  const { observation, timezone } = config
  if (observation.status !== 'planned' || observation.startedAt) return config
  return { ...config, observation: { ...observation, startedAt: startOfToday(store, timezone) } }
}

function checksBefore(store: Store, id: string, cursor?: string): ObservationDetail['checks'] {
  const rows = store.all<CheckRow & { place: number }>(
    `SELECT rowid AS place, * FROM observation_checks WHERE automation_id = ? AND record IS NOT NULL AND rowid < ?
     ORDER BY rowid DESC LIMIT ${PAGE + 1}`,
    id,
    cursor ? Number(cursor) : Number.MAX_SAFE_INTEGER,
  )
  const page = rows.slice(0, PAGE)
  return {
    items: page.map(checkOf),
    ...(rows.length > PAGE && { nextCursor: String(page.at(-1)!.place) }),
  }
}

/** `place` of a check: when its run began. */
const RUN_AT = `(SELECT r.rowid FROM observation_checks o JOIN runs r ON r.id = o.run_id WHERE o.rowid = ?)`

/** What was said from the oldest check of a page until the page before it begins. */
function runsBeside(reader: Reader, id: string, oldest?: string, before?: string): ObservationRun[] {
  const { store } = reader
  const runs = store.all<{ id: string; conversation_id: string }>(
    `SELECT run.id, run.conversation_id FROM conversations c JOIN runs run ON run.conversation_id = c.id
     WHERE c.subject_id = ? AND run.rowid >= ifnull(${RUN_AT}, 0) AND run.rowid < ifnull(${RUN_AT}, ?)`,
    id,
    oldest ?? null,
    before ?? null,
    Number.MAX_SAFE_INTEGER,
  )
  const beside = new Set(runs.map(run => run.id))
  return [...new Set(runs.map(run => run.conversation_id))]
    .flatMap(talk => runsIn(reader, conversationById(store, talk)))
    .filter(run => beside.has(run.id))
    .sort((one, other) => one.createdAt.localeCompare(other.createdAt))
}

const measureChecks = (checks: ObservationCheck[], measures: { id: string }[]) =>
  checks.filter(check => measures.some(({ id }) => checks.find(candidate => judged(candidate, id)) === check))

function missionState(store: Store, missionId: string, observationId: string) {
  const others = store.get<{ count: number }>(
    `SELECT count(*) AS count FROM automations WHERE ${MISSION} = ? AND id <> ? AND enabled = 1`,
    missionId,
    observationId,
  )!
  return {
    observing: conversationById(store, missionId).stage === 'RollingOut',
    otherActiveObservations: others.count,
    automations: automationsOf(store, missionId),
  }
}
