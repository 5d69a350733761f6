// The built renderer in front of an API that answers at once from a table: what is measured is the renderer.
import { readFile } from 'node:fs/promises'
import { createServer, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import path from 'node:path'
import { enterByDoor } from '../packages/api-server/http/door.ts'
import { answerProof } from '../packages/api-server/own-server/answer.ts'
import { missionRecord, missionSummary } from '../src/renderer/testing/records.ts'

/**
 * Serves a built renderer from a folder and answers its API calls from a table of made-up records.
 * The table is built once, when the server starts, from the amounts that the caller asks for, so
 * each request for a procedure gets the same records and times. A request is matched in a fixed
 * order: the proof path, the session, procedures under /trpc/, and last a file of the renderer. A
 * procedure that the table lacks answers null, and a file that cannot be read answers 404.
 */
const TYPES: Record<string, string> = {
  '.html': 'text/html',
  '.js': 'text/javascript',
  '.css': 'text/css',
  '.svg': 'image/svg+xml',
  '.woff2': 'font/woff2',
}
const HOUR = 3_600_000
/**
 * Counts back from the moment of the call, so the records keep their age whenever the bench runs;
 * ago(0.5) is half an hour before now.
 */
const ago = (hours: number) => new Date(Date.now() - hours * HOUR).toISOString()

const workspaces = ['Northwind', 'Halcyon Foods'].map((name, index) => ({
  id: `workspace-${index + 1}`,
  slug: name.toLowerCase().replace(' ', '-'),
  name,
  logoUrl: null,
  setupCompletedAt: ago(500),
}))

const STAGES = ['Discovering', 'Executing', 'RollingOut', 'Resolved'] as const
const WORK = ['Cut onboarding to one step', 'Bring support replies under an hour', 'Open the Lisbon office']
/**
 * Stages repeat every four records and titles every three: index 5 is 'Open the Lisbon office 6'
 * in stage 'Executing'. Indexes 0, 7, 14 and so on have a pending decision. The update time wraps
 * at 90 hours but stays later than the creation time, as that is at least 100 hours back.
 */
const board = (count: number) =>
  Array.from({ length: count }, (_, index) =>
    missionSummary({
      id: `initiative-${index}`,
      title: `${WORK[index % WORK.length]} ${index + 1}`,
      stage: STAGES[index % STAGES.length]!,
      createdAt: ago(100 + index),
      updatedAt: ago(index % 90),
      summary: 'Half of the trials end before the first project exists.',
      pendingDecisions: index % 7 === 0 ? 1 : 0,
    }),
  )

/** A Build in which so much happened, in lines of many heights. */
const build = (events: number) => ({
  id: 'long',
  title: 'Move every booking to the new calendar',
  objective: 'Nobody should notice.',
  workingDirectory: '/code/shop',
  engine: 'claude',
  status: 'READY_FOR_REVIEW',
  updatedAt: ago(1),
  initiative: null,
  runStatus: 'Completed',
  runFailure: null,
  engineOptions: { model: null, effort: null },
  messages: [],
  events: Array.from({ length: events }, (_, index) => ({
    id: `event-${index}`,
    type: index % 3 === 0 ? 'agent_note' : 'tool_call',
    title: `**Step ${index}.** ${'It works as it should, and `nothing` else moved. '.repeat(index % 7)}`,
    description: null,
    createdAt: ago(100 - index / events),
    toolName: 'claude/Bash',
    resourceType: null,
    resourceId: null,
    metadata: { args: { command: `npm test -- ${index}` }, result: 'ok', isError: false },
  })),
  design: null,
  diff: '',
  pendingPrompts: [],
  activity: [],
})

/** An initiative with as much behind it: words, and between them the agent's working trace. */
const initiative = (events: number) =>
  missionRecord({
    id: 'long',
    title: 'Nobody calls to renew',
    objective: 'Renewals without a phone call.',
    createdAt: ago(200),
    updatedAt: ago(1),
    events: Array.from({ length: events }, (_, index) => ({
      id: `event-${index}`,
      type: index % 4 === 0 ? 'verdict' : 'tool_call',
      title: `**Step ${index}.** ${'It works as it should, and `nothing` else moved. '.repeat(index % 7)}`,
      description: null,
      createdAt: ago(100 - index / events),
      toolName: 'claude/Read',
      resourceType: null,
      resourceId: null,
      metadata: { args: { file_path: `/code/${index}.ts` }, result: 'ok', isError: false },
    })),
  })

/**
 * The keys must be the procedure names as they stand in the request path, because the server looks
 * them up by that text.
 */
const answersFor = ({ initiatives, events, initiativeEvents }: Amounts): Record<string, unknown> => ({
  listWorkspaces: workspaces,
  listMissionBoard: board(initiatives),
  listBuildSessions: [],
  getBuildSession: build(events),
  getMission: initiative(initiativeEvents),
  listDecisionQueue: [],
  listNotifications: { items: [], unreadCount: 0 },
  listSurfaceCounts: { video: 0, assets: 1, growth: 1, sales: 0 },
  getPlanUsage: { claude: { windows: [{ label: 'weekly', usedPercent: 41, resetsAt: null }] }, codex: null },
})

const session = {
  user: { id: 'account-1', email: 'ada@example.com', name: 'Ada Love' },
  session: { expiresAt: '2099-01-01T00:00:00.000Z' },
}

interface Amounts {
  initiatives: number
  events: number
  initiativeEvents: number
}

/** By which a page knows that it still talks to the server that it came from. */
const KEY = '0'.repeat(64)

/**
 * Resolves once the server accepts connections. The caller gets the address to open and must call
 * close() when done, or the server goes on listening.
 */
export async function serveStub(renderer: string, amounts: Amounts) {
  const answers = answersFor(amounts)
  const json = (response: ServerResponse, body: unknown) =>
    response.setHeader('content-type', 'application/json').end(JSON.stringify(body))

  const server = createServer(async (request, response) => {
    enterByDoor(request)
    // A request's url holds only the path and query, so a base is needed to parse it; its host is
    // not used.
    const { pathname } = new URL(request.url ?? '/', 'http://stub')
    if (pathname === '/own-server') return answerProof(KEY, request, response)
    if (pathname === '/api/auth/get-session') return json(response, session)
    if (pathname.startsWith('/trpc/')) {
      // One request can carry several procedures: '/trpc/getMission,listBuildSessions' becomes two
      // names, and the answer is an array in the same order.
      const procedures = pathname.slice('/trpc/'.length).split(',')
      // A name that begins with 'on' is taken for a subscription, judged by the first name alone.
      // The response is written to but not ended, so the stream stays open until close().
      if (procedures[0]!.startsWith('on')) {
        response.setHeader('content-type', 'text/event-stream')
        return response.write('event: connected\ndata: {}\n\n')
      }
      // JSON leaves out undefined values, so null keeps the data key present for a name without an
      // entry.
      return json(
        response,
        procedures.map(name => ({ result: { data: answers[name] ?? null } })),
      )
    }
    const file = pathname === '/' ? '/index.html' : pathname
    try {
      // The file is read before a header is set, so that a failed read can still turn into a 404.
      const bytes = await readFile(path.join(renderer, path.normalize(file)))
      response.setHeader('content-type', TYPES[path.extname(file)] ?? 'application/octet-stream').end(bytes)
    } catch {
      // Only '/' leads to index.html; another path without a file behind it, or one that names a
      // folder, ends here.
      response.writeHead(404).end()
    }
  })
  // Port 0 lets the system pick a free port, which address() can tell only once the server is
  // listening.
  await new Promise<void>(listening => server.listen(0, '127.0.0.1', listening))
  return {
    address: `http://127.0.0.1:${(server.address() as AddressInfo).port}/`,
    close() {
      // close() by itself waits for open connections to end, and the event streams do not end on
      // their own, so they are cut.
      server.closeAllConnections()
      server.close()
    },
  }
}
