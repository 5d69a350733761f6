// Sign-in by a code sent to an e-mail address, under /api/auth/.
import type { IncomingMessage, ServerResponse } from 'node:http'
import { z } from 'zod'
import { answerJson, readJson } from '../http/answers.ts'
import { doorHash, doorPath } from '../http/door.ts'
import { giveToken, takeToken, tokenOf } from '../http/session-token.ts'
import { isOwnApplication } from '../own-server/answer.ts'
import type { Store } from '../store/store.ts'
import type { ApplicationSession } from './application-session.ts'
import { ANYONE, type Asker, signInCodes } from './codes.ts'
import { accountFor, closeSession, findSession, openSession, rotateToken, type Session } from './sessions.ts'
import { terminalTickets } from './terminal-tickets.ts'

/** Says so when the code stands in the terminal instead. */
export type Mailer = (email: string, code: string) => Promise<void> | void | 'terminal'

/** It is printed in the terminal, where signs that nobody sees could write anything. */
const email = z
  .string()
  .trim()
  .toLowerCase()
  .max(254)
  .regex(/^[^\s@\p{C}]+@[^\s@\p{C}]+\.[^\s@\p{C}]+$/u)
const sendInput = z.object({ email, type: z.literal('sign-in'), ticket: z.string().optional() })
const signInInput = z.object({ email, otp: z.string().regex(/^\d{6}$/) })

const MANY_STRANGERS =
  'Too many codes were asked for on this machine today. Open the address that the terminal of Quorvane shows now.'

const publicSession = ({ account, expiresAt }: Session) => ({
  user: { id: account.id, email: account.email, name: account.name, image: null },
  session: { expiresAt },
})

function askerOf(request: IncomingMessage, isOwn = false): Asker {
  if (isOwnApplication(request)) return { id: 'application', isOwn: true }
  return { id: doorHash(request) ?? ANYONE, isOwn }
}

export const authRoutes = (
  store: Store,
  key: string,
  mail: Mailer,
  application: ApplicationSession,
  ended: (session: Session) => void,
) => {
  const codes = signInCodes(store, key)
  const tickets = terminalTickets(store.now)
  const refuse = (response: ServerResponse, status: number, message: string) =>
    answerJson(response, status, { message })

  const routes: Record<string, (request: IncomingMessage, response: ServerResponse) => Promise<void>> = {
    async 'GET get-session'(request, response) {
      const token = tokenOf(request)
      const session = findSession(store, token)
      if (!session) return answerJson(response, 200, null)
      const next = rotateToken(store, token!)
      if (next) giveToken(request, response, next)
      if (doorPath(request)) application.seen(session, false)
      answerJson(response, 200, publicSession(session))
    },

    async 'POST email-otp/send-verification-otp'(request, response) {
      const input = sendInput.safeParse(await readJson(request))
      if (!input.success) return refuse(response, 400, 'Enter a valid email.')
      const issued = codes.issue(input.data.email, askerOf(request, tickets.isTicket(input.data.ticket)))
      if ('limit' in issued) {
        if (issued.limit === 'one')
          return refuse(response, 429, 'Too many codes were asked for. Try again in a few minutes.')
        // The asker may be anyone, and must not say where the founder then goes.
        tickets.print(`http://127.0.0.1:${request.socket.localPort}`)
        return refuse(response, 429, MANY_STRANGERS)
      }
      let place: Awaited<ReturnType<Mailer>>
      try {
        place = await mail(input.data.email, issued.code)
      } catch (cause) {
        console.error('[api] The code could not be mailed:', cause)
        return refuse(response, 502, 'The code could not be mailed. Try again in a minute.')
      }
      answerJson(response, 200, { success: true, place })
    },

    async 'POST sign-in/email-otp'(request, response) {
      const input = signInInput.safeParse(await readJson(request))
      if (!input.success) return refuse(response, 400, 'Enter your email and six-digit code.')
      const verdict = codes.use(input.data.email, askerOf(request), input.data.otp)
      if (verdict === 'too many tries')
        return refuse(response, 429, 'Too many wrong codes. Ask for a new one.')
      if (verdict === 'wrong')
        return refuse(response, 400, 'This code is wrong or has expired. Check it, or ask for a new one.')
      const { token, session } = openSession(store, accountFor(store, input.data.email))
      giveToken(request, response, token)
      if (doorPath(request)) application.seen(session, true)
      answerJson(response, 200, publicSession(session))
    },

    async 'POST sign-out'(request, response) {
      const session = findSession(store, tokenOf(request))
      if (session) {
        application.signsOut(session)
        closeSession(store, session)
      }
      takeToken(request, response)
      answerJson(response, 200, { success: true })
      if (session) ended(session)
    },

    /** A stream that only the founder's own application on this machine may open. */
    async 'GET application-session'(request, response) {
      if (!isOwnApplication(request)) return refuse(response, 404, 'Not found')
      response.setHeader('content-type', 'text/event-stream').flushHeaders()
      const held = findSession(store, tokenOf(request))
      const stop = application.follow(held, token => response.write(`data: ${JSON.stringify(token)}\n\n`))
      response.on('close', stop)
    },
  }

  return async (path: string, request: IncomingMessage, response: ServerResponse) => {
    const route = routes[`${request.method} ${path}`]
    if (route) await route(request, response)
    else refuse(response, 404, 'Not found')
  }
}
