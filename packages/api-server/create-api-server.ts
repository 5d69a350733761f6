import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http'
import { nodeHTTPRequestHandler } from '@trpc/server/adapters/node-http'
import { applicationSession } from './auth/application-session.ts'
import { authRoutes, type Mailer } from './auth/auth-routes.ts'
import { type Account, findSession, isFirstAccount, type Session } from './auth/sessions.ts'
import { terminalMailer } from './auth/terminal-mailer.ts'
import { completeBuiltInAgents } from './automations/built-in-agents.ts'
import { type BriefMailer, briefPost } from './automations/mail-briefs.ts'
import { receiveEvent } from './automations/receive-event.ts'
import { startClocks } from './clocks.ts'
import type { Context, Services } from './context.ts'
import { openRooms } from './conversations/room.ts'
import { recoverExecutions } from './decisions/execution.ts'
import { type Executor, executorsOf } from './decisions/executor.ts'
import { EXECUTORS } from './executors.ts'
import { FOLLOWERS } from './followers.ts'
import { openFollowers } from './happenings/happening.ts'
import { answerJson } from './http/answers.ts'
import { serveBrowserStreams } from './http/browser-streams.ts'
import { doorPath, enterByDoor } from './http/door.ts'
import { listenOn } from './http/listen.ts'
import { blocked, requestOrigin } from './http/origin-rule.ts'
import { serveRenderer } from './http/renderer-files.ts'
import { tokenOf } from './http/session-token.ts'
import { FAL } from './integrations/fal/ask-fal.ts'
import { GMAIL } from './integrations/gmail-connection.ts'
import { LINEAR_ADDRESS } from './integrations/linear/ask-linear.ts'
import { ZERNIO_ADDRESS } from './integrations/zernio/ask-zernio.ts'
import { keepNamedFiles } from './media/named-files.ts'
import { serveLogo, serveMedia } from './media/serve-media.ts'
import { measureFilms, receiveUpload } from './media/uploads.ts'
import { answerProof } from './own-server/answer.ts'
import { openKey } from './own-server/key.ts'
import { ROOMS } from './rooms.ts'
import { appRouter } from './router.ts'
import { RunnerHub } from './runner/hub.ts'
import { SAMPLE_FOUNDER } from './sample/sample-founder.ts'
import { Store } from './store/store.ts'
import type { WebsiteReader } from './workspaces/records.ts'

openRooms(ROOMS)
openFollowers(FOLLOWERS)

export interface ApiServerOptions {
  /** Where all records and files are kept. */
  folder: string
  /** 0 takes any free port. */
  port?: number
  /** May listen already: whoever asked meanwhile got its answer from another. */
  server?: Server
  /** The built application for plain browsers. */
  renderer?: string | null
  mailer?: Mailer
  /** Where codes are mailed, the address of the founder for whom agents work without a window; else the first one. */
  agentsFor?: string | undefined
  /** None where no mail can be sent. */
  mailBrief?: BriefMailer | undefined
  minimumClientVersion?: string
  /** How long agent work waits for a device that is only just connecting. */
  runnerGraceMs?: number
  /** How long a device may be away from work that it has in hand. */
  runnerReturnMs?: number
  /** How long this machine must have been awake before a device goes on with what rested. */
  runnerAwakeMs?: number
  /** Between two looks at what is still left of that. */
  runnerLookMs?: number
  /** False where somebody else keeps time: nothing begins by itself then. */
  clocks?: boolean
  /** Who carries out what the founder approves. */
  executors?: Executor[]
  dispatchWaitMs?: number
  readWebsite?: WebsiteReader
  linearAddress?: string
  gmail?: Services['gmail']
  zernioAddress?: string | undefined
  fal?: Services['fal']
  now?: () => Date
}

export interface ApiServer {
  services: Services
  /** Its address once it listens. */
  listen(): Promise<string>
  close(): Promise<void>
}

/** Loaded when a workspace is made: no start should wait for it. */
const readCompanyWebsite: WebsiteReader = async address =>
  (await import('./workspaces/read-company-website.ts')).readCompanyWebsite(address)

/** Large enough for a visual language with its fonts and renders. */
const LARGEST_CALL = 128 * 1024 ** 2

export function createApiServer(options: ApiServerOptions): ApiServer {
  const store = new Store(options.folder, options.now ?? (() => new Date()))
  const key = openKey(options.folder)
  const mailer = options.mailer ?? terminalMailer
  const services: Services = {
    store,
    runners: new RunnerHub(store, {
      forDevice: options.runnerGraceMs ?? 8000,
      forReturn: options.runnerReturnMs ?? 60_000,
      afterSleep: options.runnerAwakeMs ?? 60_000,
      betweenLooks: options.runnerLookMs ?? 15_000,
    }),
    executors: executorsOf(options.executors ?? EXECUTORS),
    mailsBriefs: options.mailBrief !== undefined,
    dispatchWaitMs: options.dispatchWaitMs ?? 8000,
    readWebsite: options.readWebsite ?? readCompanyWebsite,
    linearAddress: options.linearAddress ?? LINEAR_ADDRESS,
    gmail: options.gmail ?? GMAIL,
    zernioAddress: options.zernioAddress ?? ZERNIO_ADDRESS,
    fal: options.fal ?? FAL,
    serverKey: key,
    mayRunAgents(account) {
      // A code in the terminal proves whose machine this is; one in a mailbox doesn't.
      if (mailer === terminalMailer) return true
      const { agentsFor } = options
      return agentsFor ? account.email === agentsFor : isFirstAccount(store, account, SAMPLE_FOUNDER)
    },
    minimumClientVersion: options.minimumClientVersion ?? '0.1.0',
  }
  /** Answers under way, with the session that asked. */
  const open = new Map<ServerResponse, string | null>()
  const endStreams = (ends: (sessionId: string | null) => boolean) => {
    for (const [response, sessionId] of open)
      if (ends(sessionId) && String(response.getHeader('content-type')).startsWith('text/event-stream'))
        response.destroy()
    browserStreams.end(ends)
  }
  const ended = (session: Session) => endStreams(sessionId => sessionId === session.id)
  const application = applicationSession(store, { mayRunAgents: services.mayRunAgents, ended })
  const auth = authRoutes(store, key, mailer, application, ended)

  const contextOf = (request: IncomingMessage, account: Account | null): Context => ({
    ...services,
    account,
    origin: requestOrigin(request) + (doorPath(request) ?? ''),
    client: {
      name: header(request, 'x-quorvane-client'),
      version: header(request, 'x-quorvane-client-version'),
    },
  })

  const answer = async (request: IncomingMessage, response: ServerResponse): Promise<unknown> => {
    const [path = ''] = (request.url ?? '').split('?')
    const refusal = blocked(request, path)
    if (refusal) return answerJson(response, 403, { message: refusal, error: refusal })
    if (path === '/own-server') return answerProof(key, request, response)
    if (path.startsWith('/api/auth/')) return auth(path.slice('/api/auth/'.length), request, response)
    if (path === '/events' && request.method === 'POST') return receiveEvent(services, request, response)
    const account = () => {
      const session = findSession(store, tokenOf(request))
      if (session) open.set(response, session.id)
      return session?.account ?? null
    }
    if (path.startsWith('/trpc/'))
      return nodeHTTPRequestHandler({
        router: appRouter,
        req: request,
        res: response,
        path: path.slice('/trpc/'.length),
        maxBodySize: LARGEST_CALL,
        createContext: () => contextOf(request, account()),
        onError({ error, path }) {
          if (error.code === 'INTERNAL_SERVER_ERROR')
            console.error(`[api] ${path} failed:`, error.cause ?? error)
        },
      })
    const [, kind, id, file] =
      /^\/(upload|media|users|workspaces)(?:\/([\w-]+))?(?:\/(avatar|logo))?$/.exec(path) ?? []
    if (!kind) return serveRenderer(options.renderer ?? null, path, request, response)
    const signedIn = account()
    if (!signedIn) return answerJson(response, 401, { error: 'Sign in first.' })
    if (request.method === 'POST' && kind === 'upload' && !id)
      return receiveUpload(store, signedIn, request, response)
    const isRead = request.method === 'GET' || request.method === 'HEAD'
    if (isRead && kind === 'media' && id && !file) return serveMedia(store, signedIn, id, request, response)
    if (isRead && kind === 'workspaces' && id && file === 'logo')
      return serveLogo(store, signedIn, id, response)
    answerJson(response, 404, { error: 'Not found' })
  }

  const server = options.server ?? createServer()
  const take = (request: IncomingMessage, response: ServerResponse) => {
    open.set(response, null)
    enterByDoor(request)
    response.on('close', () => open.delete(response))
    answer(request, response).catch(cause => {
      console.error('[api] A request failed:', cause)
      if (response.headersSent) response.destroy()
      else answerJson(response, 500, { message: 'Something went wrong on the server. Try again.' })
    })
  }
  // Uploads and streams take as long as they take.
  server.requestTimeout = 0
  const sessionOf = (request: IncomingMessage) => findSession(store, tokenOf(request))
  const browserStreams = serveBrowserStreams(server, {
    sessionOf: request => sessionOf(request)?.id ?? null,
    contextOf: request => contextOf(request, sessionOf(request)?.account ?? null),
  })

  let stopClocks = () => {}
  return {
    services,
    async listen() {
      await keepNamedFiles(store)
      const address = await listenOn(server, options.port ?? 0, take)
      services.runners.recover()
      recoverExecutions(services)
      void measureFilms(store).catch(cause => console.error('[media] Films could not be measured:', cause))
      completeBuiltInAgents(store)
      if (options.clocks ?? true)
        stopClocks = startClocks(services, options.mailBrief && briefPost(store, options.mailBrief))
      return address
    },
    /** Ends streams at once, lets answers under way finish, then closes the records. */
    async close() {
      const closed = new Promise(resolve => server.close(resolve))
      services.runners.close()
      stopClocks()
      endStreams(() => true)
      const deadline = Date.now() + 3000
      while (open.size && Date.now() < deadline) await new Promise(resolve => setTimeout(resolve, 10))
      server.closeAllConnections()
      await closed
      store.close()
    },
  }
}

const header = (request: IncomingMessage, name: string) => {
  const value = request.headers[name]
  return typeof value === 'string' ? value : null
}
