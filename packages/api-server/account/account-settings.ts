import { isTimezone } from '@quorvane/operating-contracts'
import { z } from 'zod'
import { rescheduleAll } from '../automations/schedule.ts'
import { signedIn } from '../trpc.ts'

export const getAccountSettings = signedIn.query(({ ctx }): { timezone: string | null } => ({
  timezone: ctx.account.timezone,
}))

export const timezone = z
  .string()
  .refine(isTimezone, 'Choose a time zone from the list.')
  .meta({ examples: ['UTC'] })

export const updateAccountTimezone = signedIn
  .input(z.object({ timezone }))
  .mutation(({ ctx: { store, account }, input }): void =>
    store.write(touch => {
      store.run('UPDATE accounts SET timezone = ? WHERE id = ?', input.timezone, account.id)
      rescheduleAll(store, touch, account.id)
      // Other windows count their days and write their times by it.
      for (const { id } of store.all<{ id: string }>(
        'SELECT id FROM workspaces WHERE owner_id = ?',
        account.id,
      ))
        touch({ workspaceId: id, entity: 'workspace', id })
    }),
  )
