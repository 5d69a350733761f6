import type { Look } from './checks.ts'
import { accessOf, gmailRecord, tryOutbox } from './gmail-connection.ts'
import { checkingOf } from './only-connection.ts'

/** Both ways where customers write there: Gmail may take letters and show none. Who only sends needs no other. */
export const checkGmail: Look = async (services, row) => {
  const access = accessOf(services, row)
  await tryOutbox(services, access)
  const isRead = services.store.get(
    `SELECT 1 FROM support_imports WHERE workspace_id = ? AND source LIKE 'mailto:%' AND paused = 0`,
    row.workspace_id,
  )
  if (isRead) {
    // Loaded with the first look into a mailbox: no start should wait for it.
    const { openInbox } = await import('./gmail/open-mailbox.ts')
    await openInbox(services, access, async () => {})
  }
  return { at: services.store.now().toISOString(), error: null }
}

export const checkGmailConnection = checkingOf('gmail', checkGmail, gmailRecord)
