import { OBSERVATION_STATUSES } from '@quorvane/operating-contracts'
import { z } from 'zod'
import type { AutomationRow } from '../automations/automation.ts'
import { conversationById, isClosed, nameOf } from '../conversations/conversation.ts'
import { contractOf, IS_INITIATIVE } from '../initiatives/own-record.ts'
import { metricSource } from '../insights/metric-source.ts'
import type { Store } from '../store/store.ts'
import { inWorkspace } from '../trpc.ts'
import { needsAttention } from './attention.ts'
import { contractSignals } from './contract-signals.ts'
import { IS_OBSERVATION } from './observation.ts'
import { observationRecord } from './observation-record.ts'
import type { ObservationList, ObservationRecord } from './records.ts'

/** The newest first. */
export const listObservations = inWorkspace
  .input(
    z.object({
      status: z.enum(OBSERVATION_STATUSES).optional(),
      /** Only those that need the founder. */
      attention: z.literal(true).optional(),
    }),
  )
  .query(({ ctx, input: { status, attention } }): ObservationList => {
    const { store, workspace } = ctx
    const observations = store
      .all<AutomationRow>(
        `SELECT * FROM automations WHERE workspace_id = ? AND ${IS_OBSERVATION}
           AND (? IS NULL OR json_extract(config, '$.observation.status') = ?) ORDER BY rowid DESC`,
        workspace.id,
        status ?? null,
        status ?? null,
      )
      .map(row => observationRecord(ctx, row))
    return {
      observations: attention
        ? observations.filter(record => needsAttention(record, store.now(), isDecided(store, record)))
        : observations,
      initiatives: openInitiatives(store, workspace.id),
      metricCatalog: metricSource(store, workspace.id)?.metrics ?? [],
    }
  })

/** The founder has given the verdict that the observation was to help with. */
const isDecided = (store: Store, { mission }: ObservationRecord) =>
  mission !== null && isClosed(conversationById(store, mission.id))

const openInitiatives = (store: Store, workspaceId: string): ObservationList['initiatives'] =>
  store
    .all<{ id: string; title: string | null; objective: string; contract: string | null }>(
      `SELECT c.id, title, objective, contract FROM conversations c LEFT JOIN initiatives i ON i.id = c.id
       WHERE c.workspace_id = ? AND ${IS_INITIATIVE}
         AND stage NOT IN ('Resolved', 'Abandoned') ORDER BY changed DESC`,
      workspaceId,
    )
    .map(row => ({
      id: row.id,
      title: nameOf(row),
      signals: contractSignals(contractOf(row)),
    }))
