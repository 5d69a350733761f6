// The line to Codex's app server: one JSON message a line, calls in both directions.
import { createInterface } from 'node:readline'
import type { PreparedTurn } from '../engine-run.ts'
import type { Notifications, Requests, Tell } from './protocol.ts'

export interface AppServer {
  call<Result>(method: string, params: object): Promise<Result>
  /** What Codex wrote beside the protocol, its last part. */
  complaint(): string
  closed: Promise<void>
  close(): void
}

export interface Listener {
  hear(told: Tell<Notifications>): void
  answer(asked: Tell<Requests>): Promise<object>
}

interface Line {
  id?: number | string
  method?: string
  params?: unknown
  result?: unknown
  error?: { message: string }
}

export class CodexError extends Error {}

const UNKNOWN_METHOD = -32601

type Place = Pick<PreparedTurn, 'cli' | 'folder' | 'environment' | 'processes'>

export function startAppServer(
  { cli, folder, environment, processes }: Place,
  listener: Listener,
): AppServer {
  const child = processes.start(cli, ['app-server'], { cwd: folder, env: environment })
  const waiting = new Map<number, { resolve(result: unknown): void; reject(error: Error): void }>()
  let calls = 0
  let hasEnded = false
  let complaint = ''
  child.stderr.on('data', data => {
    complaint = `${complaint}${data}`.slice(-2000)
  })
  // A tool that ended takes no more words; its end is heard below.
  child.stdin.on('error', () => {})

  const send = (line: Line) => child.stdin.write(`${JSON.stringify(line)}\n`)
  const closed = new Promise<void>(resolve => {
    const end = () => {
      hasEnded = true
      for (const { reject } of waiting.values()) reject(new CodexError('Codex ended early.'))
      waiting.clear()
      resolve()
    }
    child.once('close', end)
    child.once('error', end)
  })

  createInterface({ input: child.stdout }).on('line', text => {
    const line = parsed(text)
    if (!line) return
    const { id, method, params, result, error } = line
    if (method && id !== undefined) void reply(id, method, params)
    else if (method) listener.hear({ method, params } as Tell<Notifications>)
    else if (typeof id === 'number') {
      const call = waiting.get(id)
      waiting.delete(id)
      if (error) call?.reject(new CodexError(error.message))
      else call?.resolve(result)
    }
  })

  async function reply(id: number | string, method: string, params: unknown) {
    try {
      send({ id, result: await listener.answer({ method, params } as Tell<Requests>) })
    } catch (error) {
      const message = error instanceof Error ? error.message : 'Not answered.'
      send({ id, error: { code: UNKNOWN_METHOD, message } as Line['error'] })
    }
  }

  return {
    closed,
    complaint: () => complaint,
    close: () => void child.stdin.end(),
    call: (method, params) =>
      new Promise((resolve, reject) => {
        if (hasEnded) return reject(new CodexError('Codex ended early.'))
        const id = ++calls
        waiting.set(id, { resolve: resolve as (result: unknown) => void, reject })
        send({ id, method, params })
      }),
  }
}

/** Every conversation with the app server begins so. */
export const introduce = (server: AppServer) =>
  server.call('initialize', {
    clientInfo: { name: 'quorvane', title: 'Quorvane', version: '1' },
    capabilities: {
      experimentalApi: true,
      requestAttestation: false,
      // A program can write without end; its result tells what counts.
      optOutNotificationMethods: ['item/commandExecution/outputDelta', 'turn/diff/updated'],
    },
  })

function parsed(text: string): Line | undefined {
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}
