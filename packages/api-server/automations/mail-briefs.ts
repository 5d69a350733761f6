// Sends briefs to founders who want them by mail. One that can't be sent is tried again until it is a day old, ever more
// rarely: a mail account that is asked with a wrong password all the time gets locked, and mails no sign-in codes either.
import { fromNow } from '../store/from-now.ts'
import type { Store } from '../store/store.ts'
import { unlinked } from '../text.ts'
import type { Trouble } from '../troubles/records.ts'

export type BriefMailer = (to: string, subject: string, text: string) => Promise<void>

const GIVEN_UP = 24 * 60 * 60_000

interface Waiting {
  id: string
  workspace_id: string
  email: string
  text: string
  cadence: string
  created_at: string
  /** Only where the founder has several. */
  company: string | null
}

/** `to_mail` is 0 once nothing needs to go out, and 2 after a first try in vain. */
export function briefPost(store: Store, send: BriefMailer): () => Promise<void> {
  let busy = false
  const triedAt = new Map<string, number>()
  const isDue = ({ id, created_at }: Waiting) => {
    const last = triedAt.get(id)
    return !last || store.now().getTime() >= 2 * last - Date.parse(created_at)
  }
  return async () => {
    if (busy) return
    busy = true
    try {
      const waiting = store.all<Waiting>(
        `SELECT b.*, a.email, CASE WHEN (SELECT count(*) FROM workspaces WHERE owner_id = a.id) > 1 THEN w.name END AS company
         FROM briefs b JOIN workspaces w ON w.id = b.workspace_id
         JOIN accounts a ON a.id = w.owner_id WHERE b.to_mail > 0 AND b.created_at > ? ORDER BY b.rowid`,
        fromNow(store, -GIVEN_UP),
      )
      for (const brief of waiting.filter(isDue)) {
        let rest = 0
        try {
          await send(brief.email, subjectOf(brief), forMail(brief.text))
          triedAt.delete(brief.id)
        } catch (cause) {
          // One address that no mail reaches must not keep the others waiting.
          console.error('[automations] A brief could not be mailed:', cause)
          triedAt.set(brief.id, store.now().getTime())
          rest = 2
        }
        store.write(touch => {
          store.run('UPDATE briefs SET to_mail = ? WHERE id = ?', rest, brief.id)
          touch({ workspaceId: brief.workspace_id, entity: 'automation_run', id: brief.id })
        })
      }
    } catch (cause) {
      console.error('[automations] Briefs could not be mailed:', cause)
    } finally {
      busy = false
    }
  }
}

const subjectOf = ({ cadence, company }: Waiting) =>
  `${cadence === 'weekly' ? 'Your weekly brief' : 'Your brief'}${company ? ` for ${company}` : ''}`

/** Addresses inside the application lead nowhere in a mail. */
const forMail = (text: string) => unlinked(text, address => address.startsWith('/'))

const MINUTES_OF_PATIENCE = 15

/** Only today's: who reads them here since needs no mail of them. */
export const unsentBriefs = (store: Store, workspaceId: string): Trouble[] =>
  store
    .all<{ id: string }>(
      `SELECT id FROM briefs WHERE workspace_id = ? AND to_mail = 2 AND created_at BETWEEN ? AND ?
       ORDER BY rowid DESC LIMIT 1`,
      workspaceId,
      fromNow(store, -GIVEN_UP),
      fromNow(store, -MINUTES_OF_PATIENCE * 60_000),
    )
    .map(({ id }) => ({
      id: `brief-${id}`,
      title: 'Your brief could not be mailed',
      detail: 'The mail account that Quorvane was started with didn’t take it. It stands here as well.',
      route: '/brief',
      actionLabel: 'Read brief',
    }))
