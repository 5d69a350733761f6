import { randomUUID } from 'node:crypto'
import { type CriterionStatus, DAY_MS } from '@quorvane/operating-contracts'
import { z } from 'zod'
import { type ConversationRow, nameOf } from '../conversations/conversation.ts'
import type { Verdict } from '../initiatives/records.ts'
import { fromNow } from '../store/from-now.ts'
import type { Store } from '../store/store.ts'
import { cut } from '../text.ts'
import { inWorkspace } from '../trpc.ts'
import { measuredVerdict } from './measured-verdict.ts'
import type { Outcome } from './records.ts'

interface OutcomeRow {
  id: string
  mission_id: string
  verdict: Verdict
  chosen: Verdict
  summary: string
  created_at: string
}

/** Weighs the founder's choice against the readings, which `now` confirms, and records what holds. */
export function recordOutcome(
  store: Store,
  mission: ConversationRow,
  { verdict: chosen, summary }: { verdict: Verdict; summary: string },
  now: Map<string, CriterionStatus>,
): { verdict: Verdict; overrode: boolean } {
  const verdict = measuredVerdict(store, mission.id, now) ?? chosen
  store.insert('outcomes', {
    id: randomUUID(),
    workspace_id: mission.workspace_id,
    mission_id: mission.id,
    verdict,
    chosen,
    summary,
    created_at: store.now().toISOString(),
  })
  return { verdict, overrode: verdict !== chosen }
}

/** For agents, what the founder concluded when they resolved it last: it stands in no document. */
export function toldVerdict(store: Store, missionId: string) {
  const found = store.get<Pick<OutcomeRow, 'verdict' | 'summary'>>(
    'SELECT verdict, summary FROM outcomes WHERE mission_id = ? ORDER BY rowid DESC LIMIT 1',
    missionId,
  )
  return (
    found && `verdict: ${found.verdict.replace('_', ' ')}; the founder’s words: ${cut(found.summary, 500)}`
  )
}

/** The newest first. */
export const listOutcomes = inWorkspace
  .input(z.object({ days: z.int().min(1).max(366).default(14) }))
  .query(({ ctx: { store, workspace }, input }): Outcome[] =>
    store
      .all<OutcomeRow & Pick<ConversationRow, 'title' | 'objective'>>(
        `SELECT o.*, c.title, c.objective FROM outcomes o JOIN conversations c ON c.id = o.mission_id
         WHERE o.workspace_id = ? AND o.created_at >= ? ORDER BY o.rowid DESC`,
        workspace.id,
        fromNow(store, -input.days * DAY_MS),
      )
      .map(row => ({
        id: row.id,
        missionId: row.mission_id,
        title: nameOf(row),
        verdict: row.verdict,
        overridden: row.verdict === row.chosen ? null : row.chosen,
        summary: row.summary,
        at: row.created_at,
      })),
  )
