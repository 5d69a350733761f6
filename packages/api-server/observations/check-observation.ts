// The founder asks for a reading now, or talks about one.
import { dayIn, dayLabel, insightPeriod } from '@quorvane/operating-contracts'
import { z } from 'zod'
import { requireIdle } from '../automations/start-run.ts'
import { notFound, Refusal } from '../refusal.ts'
import { answered, once, requestId } from '../store/once.ts'
import { idOf, madeId } from '../store/record-id.ts'
import { inWorkspace } from '../trpc.ts'
import { openRun, speak } from '../turns/speak.ts'
import { beginCheck } from './begin-check.ts'
import { activeMeasures, isLaunched } from './next-check.ts'
import { findObservation, observationOf, touchObservation } from './observation.ts'

export const checkObservation = inWorkspace
  .input(
    z.object({
      id: idOf('automations'),
      /** All active ones when left out. */
      measureIds: z.array(madeId).max(50).optional(),
      /** Reads these dates instead, and changes nothing that follows. */
      period: insightPeriod.optional(),
      requestId,
    }),
  )
  .mutation(async ({ ctx, input }): Promise<void> => {
    const { id, measureIds, period } = input
    if (answered(ctx.store, ctx.workspace.id, 'checkObservation', input)) return
    const row = findObservation(ctx.store, ctx.workspace, id)
    const config = observationOf(row)
    const { status } = config.observation
    if (status === 'planned' || status === 'ended')
      throw new Refusal(
        'CONFLICT',
        `This observation ${status === 'planned' ? 'hasn’t started yet' : 'has ended'}.`,
      )
    if (!period && !isLaunched(ctx.store, config))
      throw new Refusal(
        'CONFLICT',
        `This observation starts on ${dayLabel(dayIn(new Date(config.observation.startedAt!), config.timezone))}. Inspect other dates to see how things were before.`,
      )
    const measures = activeMeasures(config).filter(one => !measureIds || measureIds.includes(one.id))
    if (!measures.length) throw new Refusal('BAD_REQUEST', 'Choose an active measure to read.')
    requireIdle(ctx.store, row.id)
    await beginCheck(ctx, row, { kind: period ? 'exploratory' : 'manual', measures, period, asked: input })
  })

/** Steers the check under way; else the agent answers from what was saved. */
export const sendObservationMessage = inWorkspace
  .input(
    z.object({
      id: idOf('automations'),
      runId: idOf('runs'),
      message: z.string().trim().min(1, 'Write something first.').max(12_000),
      requestId,
    }),
  )
  .mutation(({ ctx: { store, account, workspace }, input }): void =>
    store.write(touch =>
      once(store, workspace.id, 'sendObservationMessage', input, () => {
        const row = findObservation(store, workspace, input.id)
        if (observationOf(row).observation.status === 'ended')
          throw new Refusal('CONFLICT', 'This observation has ended.')
        const talk = store.get<{ id: string }>(
          `SELECT c.id FROM runs r JOIN conversations c ON c.id = r.conversation_id
         WHERE r.id = ? AND c.subject_id = ?`,
          input.runId,
          row.id,
        )
        if (!talk) throw notFound('check')
        if (!openRun(store, talk.id)) requireIdle(store, row.id)
        speak(store, touch, talk.id, { userId: account.id, content: input.message })
        touchObservation(store, touch, row)
      }),
    ),
  )
