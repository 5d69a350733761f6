// The API server as the main process sees it: real sign-in answers and a workspace list, from one small record.
import type { ApiFetch } from '../transport/api-fetch.ts'

export interface FakeAccount {
  id: string
  email: string
  workspaces: { id: string; slug: string }[]
}

export const ADA: FakeAccount = {
  id: 'user_ada',
  email: 'ada@example.com',
  workspaces: [
    { id: 'ws_north', slug: 'northwind' },
    { id: 'ws_south', slug: 'southwind' },
  ],
}
export const BEN: FakeAccount = {
  id: 'user_ben',
  email: 'ben@example.com',
  workspaces: [{ id: 'ws_ben', slug: 'bens-bakery' }],
}

export const CODE = '012345'

/**
 * Answers requests from the given accounts and keeps its sessions in memory. A sign-in stores a
 * token, and later requests are matched to their account by it. Tests can read `calls`, or put an
 * answer of their own into `instead`.
 */
export function fakeApi(...accounts: FakeAccount[]) {
  const sessions = new Map<string, FakeAccount>()
  const calls: { name: string; request: Request }[] = []
  /** Answers given in place of the ordinary ones, by path. */
  const instead = new Map<string, (request: Request) => Response | Promise<Response>>()
  let issued = 0

  // Each call issues a new token, `token.1` and then `token.2`, and the earlier ones stay valid.
  // It is also returned to tests, which can open a session without the sign-in requests.
  function signedIn(account: FakeAccount) {
    const token = `token.${++issued}`
    sessions.set(token, account)
    return token
  }
  const sessionBody = ({ id, email }: FakeAccount) => ({ user: { id, email, name: 'Someone' }, session: {} })

  const fetch: ApiFetch = async request => {
    const name = new URL(request.url).pathname
    // Recorded before an override is looked up, so replaced answers count in `called` as well.
    calls.push({ name, request })
    const override = instead.get(name)
    if (override) return override(request)
    // `Bearer token.1` is cut to `token.1`. Without the header no session is found, and `account`
    // is undefined.
    const account = sessions.get(request.headers.get('authorization')?.slice('Bearer '.length) ?? '')
    switch (name) {
      case '/api/auth/email-otp/send-verification-otp':
        return Response.json({})
      case '/api/auth/sign-in/email-otp': {
        const { email, otp } = (await request.json()) as { email: string; otp: string }
        const found = accounts.find(one => one.email === email)
        // An unknown address and a wrong code get the same answer.
        if (!found || otp !== CODE) return Response.json({}, { status: 400 })
        return Response.json(sessionBody(found), { headers: { 'set-auth-token': signedIn(found) } })
      }
      case '/api/auth/get-session':
        // A missing session is an ordinary answer of null here, while the workspace list below
        // refuses with 401.
        return account ? Response.json(sessionBody(account)) : Response.json(null)
      case '/trpc/listWorkspaces':
        if (!account) return Response.json({}, { status: 401 })
        return Response.json({
          result: { data: account.workspaces.map(row => ({ ...row, name: row.slug })) },
        })
      // Any other path succeeds with an empty object, so a test needs to set up only the answers
      // that it cares about.
      default:
        return Response.json({})
    }
  }
  const called = (name: string) => calls.filter(call => call.name === name).length
  return { fetch, calls, called, instead, signedIn }
}
