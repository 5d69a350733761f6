import type { Look } from './checks.ts'
import { accessOf, bringsCases, gmailRecord, tryOutbox } from './gmail-connection.ts'
import { checkingOf } from './only-connection.ts'

/** Both ways where customers write there: Gmail may take letters and show none. Who only sends needs no other. */
export const checkGmail: Look = async (services, row) => {
  const access = accessOf(services, row)
  await tryOutbox(services, access)
  if (bringsCases(services.store, row)) {
    // Loaded with the first look into a mailbox: no start should wait for it.
    const { openInbox } = await import('./gmail/open-mailbox.ts')
    await openInbox(services, access, async () => {})
  }
  return { at: services.store.now().toISOString(), error: null }
}

export const checkGmailConnection = checkingOf('gmail', checkGmail, gmailRecord)
