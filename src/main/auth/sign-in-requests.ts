import type { ApiFetch } from '../transport/api-fetch.ts'

const ANSWER_LIMIT_MS = 10_000
const UNREACHABLE = 'Quorvane could not connect. Try again.'

export type SignInPath = 'get-session' | 'email-otp/send-verification-otp' | 'sign-in/email-otp' | 'sign-out'

function refusal(status: number): string {
  if (status === 429) return 'Too many attempts. Try again shortly.'
  if (status >= 500) return UNREACHABLE
  return 'Sign-in could not be completed. Check the code and try again.'
}

/** One call of the server's sign-in interface; every failure is a sentence for the founder. */
export function createSignInRequests(apiOrigin: string, fetch: ApiFetch) {
  return async function request(
    path: SignInPath,
    options: { token?: string | null; body?: object; onRefusedToken?: () => Promise<void> },
  ): Promise<Response> {
    const headers: Record<string, string> = { accept: 'application/json' }
    if (options.body) headers['content-type'] = 'application/json'
    if (options.token) headers.authorization = `Bearer ${options.token}`

    // The limit covers the answer's head alone; its body may take its time.
    const limit = new AbortController()
    const timer = setTimeout(() => limit.abort(), ANSWER_LIMIT_MS)
    const answer = await fetch(
      new Request(`${apiOrigin}/api/auth/${path}`, {
        method: options.body ? 'POST' : 'GET',
        headers,
        body: options.body && JSON.stringify(options.body),
        redirect: 'error',
        signal: limit.signal,
      }),
    )
      .catch(() => {
        throw new Error(UNREACHABLE)
      })
      .finally(() => clearTimeout(timer))

    if (answer.ok) return answer
    // A server that knows why it can't answer says so.
    const known =
      answer.status === 503 && ((await answer.json().catch(() => null)) as { message?: unknown } | null)
    if (known && typeof known.message === 'string') throw new Error(known.message)
    void answer.body?.cancel().catch(() => {})
    if (answer.status === 401) await options.onRefusedToken?.()
    throw new Error(refusal(answer.status))
  }
}

/** The token that an answer hands over, when it is one that this application accepts. */
export function handedToken(answer: Response): string | null {
  const token = answer.headers.get('set-auth-token')
  return token && token.length <= 4096 && token.includes('.') ? token : null
}
