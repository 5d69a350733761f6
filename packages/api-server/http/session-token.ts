import type { IncomingMessage, ServerResponse } from 'node:http'
import { doorPath } from './door.ts'

const COOKIE = 'quorvane-session'

/** The desktop sends a bearer token, a plain browser its cookie, which counts only behind its own door. */
export function tokenOf(request: IncomingMessage): string | null {
  const { authorization, cookie } = request.headers
  if (authorization) return /^Bearer (\S+)$/i.exec(authorization)?.[1] ?? null
  if (!doorPath(request)) return null
  return (
    cookie
      ?.split(/; */)
      .find(one => one.startsWith(`${COOKIE}=`))
      ?.slice(COOKIE.length + 1) ?? null
  )
}

/** Hands out a token: to a plain browser as a cookie that no script can read, to others as a header. */
export function giveToken(request: IncomingMessage, response: ServerResponse, token: string) {
  if (doorPath(request)) setCookie(request, response, token, 60 * 24 * 60 * 60)
  else response.setHeader('set-auth-token', token)
}

export function takeToken(request: IncomingMessage, response: ServerResponse) {
  if (doorPath(request)) setCookie(request, response, '', 0)
}

const setCookie = (request: IncomingMessage, response: ServerResponse, value: string, seconds: number) =>
  response.setHeader(
    'set-cookie',
    `${COOKIE}=${value}; Path=${doorPath(request)}/; HttpOnly; SameSite=Strict; Max-Age=${seconds}`,
  )
