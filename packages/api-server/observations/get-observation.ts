import { z } from 'zod'
import type { ConversationRow } from '../conversations/conversation.ts'
import { conversationById } from '../conversations/conversation.ts'
import { automationsOf } from '../initiatives/setup-items.ts'
import { idOf } from '../store/record-id.ts'
import type { Store } from '../store/store.ts'
import { inWorkspace } from '../trpc.ts'
import { judged, latestChecks } from './next-check.ts'
import { type CheckRow, checkOf, findObservation, MISSION } from './observation.ts'
import { observationRecord, runsIn } from './observation-record.ts'
import type { ObservationCheck, ObservationDetail } from './records.ts'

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
    const { mission, ...record } = observationRecord(ctx, row)
    const talks = store.all<ConversationRow>(
      'SELECT * FROM conversations WHERE subject_id = ? ORDER BY rowid',
      id,
    )
    return {
      ...record,
      runs: talks
        .flatMap(talk => runsIn(ctx, talk))
        .sort((one, other) => one.createdAt.localeCompare(other.createdAt)),
      checks: checksBefore(store, id, cursor),
      measureChecks: measureChecks(latestChecks(store, id), record.config.observation.measures),
      mission: mission && { ...mission, ...missionState(store, mission.id, id) },
    }
  })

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
