// Where no window can open, founders sign in in a browser, and the application works unseen on this machine. It has a
// session of its own for whoever signed in last, one account at a time, which ends with theirs.
import type { Store } from '../store/store.ts'
import { type Account, findLentSession, openSession, type Session } from './sessions.ts'

/** Hears the token to work with from now on, or none. */
type Application = (token: string | null) => void

export function applicationSession(
  store: Store,
  { mayRunAgents, ended }: { mayRunAgents(account: Account): boolean; ended(session: Session): void },
) {
  const applications = new Set<Application>()

  function lendFor(browser: Session | null) {
    const former = findLentSession(store)
    const next = store.write(() => {
      store.run('DELETE FROM sessions WHERE browser_id IS NOT NULL')
      return browser && openSession(store, browser.account, browser)
    })
    if (former) ended(former.lent)
    return next?.token ?? null
  }

  function change(browser: Session | null) {
    const token = lendFor(browser)
    for (const tell of applications) tell(token)
  }

  return {
    /** Somebody is signed in in a browser. Only a new sign-in takes the application from another account. */
    seen(browser: Session, hasJustSignedIn: boolean) {
      if (!mayRunAgents(browser.account)) return
      const now = findLentSession(store)
      if (now?.browser.account.id !== browser.account.id) {
        if (!now || hasJustSignedIn) change(browser)
      } else if (hasJustSignedIn) {
        // What it has in hand goes on.
        store.write(() =>
          store.run(
            'UPDATE sessions SET browser_id = ?, expires_at = ? WHERE id = ?',
            browser.id,
            browser.expiresAt,
            now.lent.id,
          ),
        )
      }
    },

    signsOut(browser: Session) {
      if (findLentSession(store)?.browser.id === browser.id) change(null)
    },

    /** Until the returned function is called. An application that comes back with its session keeps it. */
    follow(held: Session | null, tell: Application) {
      const former = findLentSession(store)?.browser
      const mayGoOn = former && mayRunAgents(former.account)
      if (!held || (former && !mayGoOn)) tell(lendFor(mayGoOn ? former : null))
      applications.add(tell)
      return () => applications.delete(tell)
    },
  }
}
export type ApplicationSession = ReturnType<typeof applicationSession>
