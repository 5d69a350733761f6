import { z } from 'zod'
import { notFound, Refusal } from '../refusal.ts'
import { owned } from '../store/owned.ts'
import { idOf } from '../store/record-id.ts'
import { inWorkspaceById } from '../trpc.ts'
import { type ExecutionRow, settle } from './execution.ts'

/** The founder looked outside and says whether an unconfirmed action took effect. */
export const resolveWorkspaceOperation = inWorkspaceById
  .input(z.object({ executionId: idOf('executions'), applied: z.boolean() }))
  .mutation(({ ctx, input: { executionId, applied } }): void =>
    ctx.store.write(touch => {
      const execution = owned<ExecutionRow>(ctx.store, ctx.account.id, 'executions', executionId)
      if (execution.workspace_id !== ctx.workspace.id) throw notFound('execution')
      const settled = settle(
        ctx,
        touch,
        executionId,
        applied
          ? { state: 'succeeded', summary: 'You marked this applied.' }
          : { state: 'failed', summary: 'You marked this not applied.' },
        'founder',
      )
      if (!settled) throw new Refusal('CONFLICT', 'This no longer waits for your word.')
    }),
  )
