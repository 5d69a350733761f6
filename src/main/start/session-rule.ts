import type { PublicSession } from '@shared/session.ts'

/**
 * What the main process does at each change of the session: calls made with an old token end, nothing of the
 * former account stays open, and the runner follows.
 */
export function createSessionRule(deps: {
  token(): string | null
  abortSessionRequests(): void
  forgetAccount(): void
  connectRunner(): void
}) {
  let seenToken = deps.token()
  let seenAccount: string | null = null

  return (session: PublicSession | null) => {
    const token = deps.token()
    if (token !== seenToken) {
      deps.abortSessionRequests()
      seenToken = token
    }
    const account = session?.user.id ?? null
    if (account !== seenAccount) {
      deps.forgetAccount()
      seenAccount = account
    }
    deps.connectRunner()
  }
}
