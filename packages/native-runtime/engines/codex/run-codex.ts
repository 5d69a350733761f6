// One turn of Codex, through its app server.
import type { AgentEnd } from '../engine.ts'
import { type PreparedTurn, type RunEngine, serverName } from '../engine-run.ts'
import { failed, otherFailure } from '../failure.ts'
import { type AppServer, CodexError, introduce, startAppServer } from './app-server.ts'
import { codexFailure } from './ending.ts'
import { codexEvents } from './events.ts'
import { commandInput, userInput } from './input.ts'
import type { FileChange, Notifications, RateLimits, Tell, TurnError } from './protocol.ts'
import { codexRequests } from './requests.ts'
import { codexSettings, PERMISSIONS } from './settings.ts'

interface Thread {
  thread: { id: string }
  model: string
  activePermissionProfile: { id: string } | null
}

export const runCodex: RunEngine = (turn, { emit, ask }) => {
  let thread: string | undefined
  let running: string | undefined
  let limits: RateLimits | undefined
  let finish: (end: AgentEnd) => void
  const finished = new Promise<AgentEnd>(resolve => {
    finish = resolve
  })
  const changes = new Map<string, FileChange[]>()
  const translate = codexEvents(emit, () => thread)

  function hear(told: Tell<Notifications>) {
    translate(told)
    if (told.method === 'account/rateLimits/updated') limits = told.params.rateLimits
    else if (told.method === 'item/started' && told.params.item.type === 'fileChange')
      changes.set(told.params.item.id, told.params.item.changes)
    else if (told.method === 'item/completed') changes.delete(told.params.item.id)
    else if (told.method === 'turn/started' && told.params.threadId === thread) running = told.params.turn.id
    else if (told.method === 'turn/completed' && told.params.threadId === thread) {
      running = undefined
      finish(endOf(told.params.turn, limits))
    }
  }

  const answer = codexRequests(ask, itemId => changes.get(itemId) ?? [])
  const server = startAppServer(turn, { hear, answer })

  async function perform(): Promise<AgentEnd> {
    try {
      await introduce(server)
      const opened = await openThread(server, turn)
      if ('kind' in opened) return opened
      thread = opened.thread.id
      emit({ kind: 'session', session: thread, model: opened.model })
      await begin(server, turn, thread)
      const early = server.closed.then(() => otherFailure('codex', server.complaint()))
      return await Promise.race([finished, early])
    } catch (error) {
      if (!(error instanceof CodexError)) throw error
      const complaint = server.complaint()
      if (/unexpected argument|unrecognized subcommand/.test(complaint)) return failed('codex', 'outdated')
      return otherFailure('codex', error.message)
    } finally {
      server.close()
    }
  }

  return {
    ended: perform(),
    async steer(message) {
      if (!running) return false
      const input = await userInput(message)
      return server.call('turn/steer', { threadId: thread, expectedTurnId: running, input }).then(
        () => true,
        () => false,
      )
    },
    async interrupt() {
      if (running) await server.call('turn/interrupt', { threadId: thread, turnId: running })
      else server.close()
    },
  }
}

async function openThread(server: AppServer, turn: PreparedTurn): Promise<Thread | AgentEnd> {
  const { config } = await server.call<{ config: { mcp_servers?: object } }>('config/read', {
    cwd: turn.folder,
  })
  const settings = {
    cwd: turn.folder,
    model: turn.model,
    // Without leave to edit there is nothing to ask for: what the sandbox refuses stays refused.
    approvalPolicy: turn.mayEdit ? 'on-request' : 'never',
    config: await codexSettings(turn, Object.keys(config.mcp_servers ?? {})),
  }
  const opened = turn.resume
    ? await server
        .call<Thread>('thread/resume', { threadId: turn.resume, excludeTurns: true, ...settings })
        .catch(error => {
          if (/no rollout|not found/i.test(error.message)) return failed('codex', 'session-gone')
          throw error
        })
    : await server.call<Thread>('thread/start', settings)
  // A Codex that doesn't know the sandbox would run in a wider one.
  if (!('kind' in opened) && opened.activePermissionProfile?.id !== PERMISSIONS)
    return failed('codex', 'outdated')
  return opened
}

async function begin(server: AppServer, turn: PreparedTurn, threadId: string) {
  const { message, folder, effort, instructions } = turn
  if (message.isCommand && message.text.trim() === '/compact')
    return server.call('thread/compact/start', { threadId })
  const input = message.isCommand
    ? await commandInput(server, folder, message.text)
    : await userInput(message)
  return server.call('turn/start', {
    threadId,
    input,
    effort,
    summary: 'auto',
    // Replaces what an earlier turn was told; instructions of the thread itself would stay for ever.
    additionalContext: { [serverName]: { kind: 'application', value: instructions } },
  })
}

function endOf(
  { status, error }: { status: string; error: TurnError | null },
  limits?: RateLimits,
): AgentEnd {
  if (status === 'completed') return { kind: 'completed' }
  if (error) return codexFailure(error, limits)
  return status === 'interrupted' ? { kind: 'stopped' } : otherFailure('codex', undefined)
}
