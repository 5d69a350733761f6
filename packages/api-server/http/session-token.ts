import type { IncomingMessage, ServerResponse } from 'node:http'

const COOKIE = 'quorvane-session'

/** The desktop sends a bearer token, a plain browser its cookie. */
export function tokenOf(request: IncomingMessage): string | null {
  const { authorization, cookie } = request.headers
  if (authorization) return /^Bearer (\S+)$/i.exec(authorization)?.[1] ?? null
  return (
    cookie
      ?.split(/; */)
      .find(one => one.startsWith(`${COOKIE}=`))
      ?.slice(COOKIE.length + 1) ?? null
  )
}

/** Hands out a token both ways; a plain browser keeps the cookie where no script can read it. */
export function giveToken(response: ServerResponse, token: string) {
  response.setHeader('set-auth-token', token)
  setCookie(response, token, 60 * 24 * 60 * 60)
}

export const takeToken = (response: ServerResponse) => setCookie(response, '', 0)

const setCookie = (response: ServerResponse, value: string, seconds: number) =>
  response.setHeader(
    'set-cookie',
    `${COOKIE}=${value}; Path=/; HttpOnly; SameSite=Strict; Max-Age=${seconds}`,
  )
