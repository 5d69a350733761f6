import { inWorkspaceById } from '../trpc.ts'
import { checkOnly, type Look } from './checks.ts'
import { accessOf, gmailRecord, tryOutbox } from './gmail-connection.ts'
import type { GmailConnection } from './records.ts'

/** Both ways: Gmail may take letters and show none. */
export const checkGmail: Look = async (services, row) => {
  const access = accessOf(services, row)
  await tryOutbox(services, access)
  // Loaded with the first look into a mailbox: no start should wait for it.
  const { openInbox } = await import('./gmail/open-mailbox.ts')
  await openInbox(services, access, async () => {})
  return { at: services.store.now().toISOString(), error: null }
}

export const checkGmailConnection = inWorkspaceById.mutation(
  async ({ ctx }): Promise<GmailConnection> =>
    gmailRecord(await checkOnly(ctx, ctx.workspace.id, 'gmail', checkGmail)),
)
