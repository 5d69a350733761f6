// What the founder takes from the readings. Nothing counts for coming briefs until it was accepted.
import { randomUUID } from 'node:crypto'
import { type ContentDecisionDocument, contentDecision } from '@quorvane/operating-contracts'
import { z } from 'zod'
import { notFound, Refusal } from '../refusal.ts'
import { requireCurrent, seenRevision } from '../store/current.ts'
import { once, requestId } from '../store/once.ts'
import { idOf } from '../store/record-id.ts'
import { inWorkspace } from '../trpc.ts'
import { findProgram, versionOf } from './program.ts'
import { isEvidence, readingsOf } from './readings.ts'
import type { ContentDecisions } from './records.ts'

interface LessonRow {
  id: string
  revision: number
  status: ContentDecisionDocument['status']
  document: string
  created_at: string
}

const MOST = 200

export const listContentDecisions = inWorkspace
  .input(z.object({ programId: idOf('content_programs') }))
  .query(({ ctx: { store, workspace }, input }): ContentDecisions => {
    const rows = store.all<LessonRow>(
      `SELECT * FROM content_decisions WHERE program_id = ? ORDER BY rowid DESC LIMIT ${MOST + 1}`,
      findProgram(store, workspace.id, input.programId).id,
    )
    return {
      decisions: rows.slice(0, MOST).map(({ id, created_at, revision, status, document }) => ({
        id,
        createdAt: created_at,
        document: { ...(JSON.parse(document) as ContentDecisionDocument), revision, status },
      })),
      truncated: rows.length > MOST,
    }
  })

export const proposeFounderContentDecision = inWorkspace
  .input(z.object({ decision: contentDecision, requestId }))
  .mutation(({ ctx: { store, workspace }, input }): { id: string } =>
    store.write(touch =>
      once(store, workspace.id, 'proposeFounderContentDecision', input, () => {
        const { status, ...decision } = input.decision
        const program = findProgram(store, workspace.id, decision.programId)
        requireCurrent(versionOf(program), decision.programVersionId)
        const known = readingsOf(store, program.id).readings.filter(isEvidence(decision.programVersionId))
        if (decision.evidenceIds.some(id => !known.some(reading => reading.id === id)))
          throw new Refusal('BAD_REQUEST', 'Cite only available organic readings of this version.')
        const id = randomUUID()
        store.insert('content_decisions', {
          id,
          workspace_id: workspace.id,
          program_id: program.id,
          revision: 1,
          status,
          document: JSON.stringify({ ...decision, evidenceIds: [...new Set(decision.evidenceIds)] }),
          created_at: store.now().toISOString(),
        })
        touch({ workspaceId: workspace.id, entity: 'social', id: program.id })
        return { id }
      }),
    ),
  )

export const decideContentLearning = inWorkspace
  .input(
    z.object({
      id: idOf('content_decisions'),
      expectedRevision: seenRevision,
      status: z.enum(['accepted', 'rejected']),
    }),
  )
  .mutation(({ ctx: { store, workspace }, input: { id, expectedRevision, status } }): void =>
    store.write(touch => {
      const row = store.get<LessonRow>(
        'SELECT * FROM content_decisions WHERE id = ? AND workspace_id = ?',
        id,
        workspace.id,
      )
      if (!row) throw notFound('lesson')
      if (row.status === status) return
      requireCurrent(row.revision, expectedRevision)
      if (row.status !== 'proposed') throw new Refusal('CONFLICT', `This lesson was ${row.status} already.`)
      store.run(
        'UPDATE content_decisions SET status = ?, revision = revision + 1 WHERE id = ?',
        status,
        row.id,
      )
      touch({ workspaceId: workspace.id, entity: 'social', id: row.id })
    }),
  )
