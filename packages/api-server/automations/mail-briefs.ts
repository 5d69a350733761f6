// Sends briefs to founders who want them by mail. One that can't be sent is tried again until it is a day old.
import { fromNow } from '../store/from-now.ts'
import type { Store } from '../store/store.ts'
import { unlinked } from '../text.ts'

export type BriefMailer = (to: string, subject: string, text: string) => Promise<void>

const GIVEN_UP = 24 * 60 * 60_000

export function briefPost(store: Store, send: BriefMailer): () => Promise<void> {
  let busy = false
  return async () => {
    if (busy) return
    busy = true
    try {
      const waiting = store.all<{ id: string; email: string; text: string; cadence: string }>(
        `SELECT b.id, a.email, b.text, b.cadence FROM briefs b JOIN workspaces w ON w.id = b.workspace_id
         JOIN accounts a ON a.id = w.owner_id WHERE b.to_mail = 1 AND b.created_at > ? ORDER BY b.rowid`,
        fromNow(store, -GIVEN_UP),
      )
      for (const { id, email, text, cadence } of waiting) {
        try {
          await send(email, cadence === 'weekly' ? 'Your weekly brief' : 'Your brief', forMail(text))
        } catch (cause) {
          // One address that no mail reaches must not keep the others waiting.
          console.error('[automations] A brief could not be mailed:', cause)
          continue
        }
        store.write(() => store.run('UPDATE briefs SET to_mail = 0 WHERE id = ?', id))
      }
    } catch (cause) {
      console.error('[automations] Briefs could not be mailed:', cause)
    } finally {
      busy = false
    }
  }
}

/** Addresses inside the application lead nowhere in a mail. */
const forMail = (text: string) => unlinked(text, address => address.startsWith('/'))
