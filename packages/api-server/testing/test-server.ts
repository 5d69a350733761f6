// A whole server in a folder of its own, and clients that reach it as the desktop does.
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createTRPCClient, httpLink, httpSubscriptionLink, splitLink, type TRPCClient } from '@trpc/client'
import { EventSource } from 'eventsource'
import type { Services } from '../context.ts'
import { type ApiServerOptions, createApiServer } from '../create-api-server.ts'
import { FAL } from '../integrations/fal/ask-fal.ts'
import type { Engine } from '../records.ts'
import type { AppRouter } from '../router.ts'
import type { RunnerItem, TurnRequest } from '../runner/records.ts'

export type Client = TRPCClient<AppRouter>

interface TestOptions extends Partial<ApiServerOptions> {
  /** Writes records before the clocks start, which would take up whatever is due meanwhile. */
  prepare?(services: Services): Promise<unknown>
}

export async function startTestServer({ prepare, ...options }: TestOptions = {}) {
  const folder = options.folder ?? (await mkdtemp(join(tmpdir(), 'quorvane-api-')))
  const codes = new Map<string, string>()
  const server = createApiServer({
    folder,
    runnerGraceMs: 50,
    runnerReturnMs: 50,
    // A busy machine that stands still for a while seems to have slept.
    runnerAwakeMs: 0,
    mailer: (email, code) => void codes.set(email, code),
    readWebsite: async website => ({ website, name: 'Website', logo: null }),
    // Nobody listens there: no test talks to the real one.
    linearAddress: 'http://127.0.0.1:1/',
    fal: { ...FAL, queue: 'http://127.0.0.1:1', rest: 'http://127.0.0.1:1', api: 'http://127.0.0.1:1' },
    zernioAddress: 'http://127.0.0.1:1/',
    gmail: { outbox: 'smtp://127.0.0.1:1', inbox: 'imap://127.0.0.1:1' },
    ...options,
  })
  await prepare?.(server.services)
  const address = await server.listen()

  const post = (path: string, body: unknown, headers: Record<string, string> = {}) =>
    fetch(`${address}${path}`, {
      method: 'POST',
      headers: { 'content-type': 'application/json', ...headers },
      body: JSON.stringify(body),
    })

  async function signIn(email: string): Promise<string> {
    await post('/api/auth/email-otp/send-verification-otp', { email, type: 'sign-in' })
    const answer = await post('/api/auth/sign-in/email-otp', { email, otp: codes.get(email) })
    return answer.headers.get('set-auth-token')!
  }

  return {
    folder,
    server,
    address,
    codes,
    post,
    signIn,
    /** Signed in with a workspace of its own. */
    async founder(email: string) {
      const token = await signIn(email)
      const client = connect(address, token)
      const workspace = await client.createWorkspace.mutate({
        name: 'Harbour',
        timezone: 'UTC',
        // As the window does.
        requestId: crypto.randomUUID(),
      })
      return { token, client, workspace, workspaceSlug: workspace.slug }
    },
    async close() {
      await server.close()
      if (!options.folder) await rm(folder, { recursive: true, force: true })
    },
  }
}
export type TestServer = Awaited<ReturnType<typeof startTestServer>>

export function connect(address: string, token: string): Client {
  const url = `${address}/trpc`
  const headers = { authorization: `Bearer ${token}` }
  return createTRPCClient<AppRouter>({
    links: [
      splitLink({
        condition: operation => operation.type === 'subscription',
        true: httpSubscriptionLink({
          url,
          EventSource,
          eventSourceOptions: {
            fetch: (input, init) => fetch(input, { ...init, headers: { ...init.headers, ...headers } }),
          },
        }),
        false: httpLink({ url, headers }),
      }),
    ],
  })
}

export interface TestDevice {
  deviceId?: string
  kind?: 'cloud' | 'desktop'
  running?: string[]
  asking?: string[]
  /** The agent tools that are ready there. */
  tools?: Engine[]
  /** Takes all the work that it is offered. */
  claims?: boolean
}

/** Connects a device that can run agents, and collects what it hears and the turns that it is given. */
export async function connectDevice(client: Client, device: TestDevice = {}) {
  const {
    deviceId = 'mac',
    kind = 'desktop',
    running = [],
    asking = [],
    tools = ['claude', 'codex'],
    claims = true,
  } = device
  const heard: RunnerItem[] = []
  const turns: TurnRequest[] = []
  /** What waits may be offered more than once, and is taken once. */
  const inHand = new Set<string>()
  const ready = { state: 'ready', detail: 'Ready' }
  const subscription = client.onRunnerWork.subscribe(
    {
      deviceId,
      name: deviceId,
      kind,
      appVersion: '0.1.0',
      capabilities: ['agent', 'studio'],
      probes: Object.fromEntries(tools.map(tool => [tool, ready])),
      running,
      asking,
    },
    {
      onData(item) {
        heard.push(item)
        if (!claims || item.kind !== 'offer' || inHand.has(item.executionId)) return
        inHand.add(item.executionId)
        client.claimRunnerWork
          .mutate({ executionId: item.executionId, deviceId })
          .then(({ turn }) => turn && turns.push(turn))
          .catch(() => inHand.delete(item.executionId))
      },
    },
  )
  await until(() => heard.length > 0)
  return {
    heard,
    turns,
    kinds: () => heard.map(item => (item.kind === 'offer' ? item.work : item.kind)).slice(1),
    disconnect: () => subscription.unsubscribe(),
  }
}

export async function until(holds: () => unknown, what = 'the condition') {
  // For a busy machine: only what fails waits this long.
  const deadline = Date.now() + 60_000
  while (!(await holds())) {
    if (Date.now() > deadline) throw new Error(`Waited in vain for ${what}.`)
    await new Promise(resolve => setTimeout(resolve, 5))
  }
}
