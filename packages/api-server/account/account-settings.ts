/*
 * Reads and changes the time zone of the signed-in account. A change is written once on the
 * account, then told for each workspace that it owns, all within one store write.
 */
import { isTimezone } from '@quorvane/operating-contracts'
import { z } from 'zod'
import { happened } from '../happenings/happening.ts'
import { signedIn } from '../trpc.ts'
import { timezoneOf } from './clock.ts'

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
      // The old zone must be read before the update, since `timezoneOf` looks at the account's
      // row. One workspace is enough to ask, as all share that account.
      const workspaces = store.all<{ id: string }>('SELECT id FROM workspaces WHERE owner_id = ?', account.id)
      const from = workspaces[0] ? timezoneOf(store, workspaces[0].id) : input.timezone
      store.run('UPDATE accounts SET timezone = ? WHERE id = ?', input.timezone, account.id)
      for (const { id } of workspaces) {
        happened(store, touch, 'company', 'moved', { id, workspace_id: id, from, to: input.timezone })
        // Other windows count their days and write their times by it.
        touch({ workspaceId: id, entity: 'workspace', id })
      }
    }),
  )
