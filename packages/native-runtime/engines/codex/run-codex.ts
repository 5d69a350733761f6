// One turn of Codex, through its app server. What the founder sees as one turn can be several of Codex's: it may end
// its own while a question is still open, and goes on with the answer.
import { EventEmitter, once } from 'node:events'
import type { AgentEnd, AgentMessage } from '../engine.ts'
import type { RunEngine } from '../engine-run.ts'
import { failed, otherFailure } from '../failure.ts'
import { CodexError, introduce, startAppServer } from './app-server.ts'
import { codexFailure } from './ending.ts'
import { codexEvents } from './events.ts'
import { userInput } from './input.ts'
import { enterFolder } from './mount-points.ts'
import type { FileChange, Notifications, RateLimits, Tell, ThreadItem, TurnError } from './protocol.ts'
import { answerLater, codexRequests } from './requests.ts'
import { begin, openThread } from './thread.ts'

export const runCodex: RunEngine = (turn, { emit, ask }) => {
  let thread = ''
  let running: string | undefined
  /** Codex answers that it begins before it takes more words. */
  let isBeginning = true
  const turns = new EventEmitter()
  let limits: RateLimits | undefined
  let openQuestions = 0
  let finish: (end: AgentEnd) => void
  const finished = new Promise<AgentEnd>(resolve => {
    finish = resolve
  })
  const changes = new Map<string, FileChange[]>()
  const translate = codexEvents(emit, () => thread)
  const answer = codexRequests({
    folder: turn.folder,
    ask,
    emit,
    changesOf: id => changes.get(id) ?? [],
    say: text => steer({ text, attachments: [] }),
  })
  const server = startAppServer(turn, { hear, answer })

  function hear(told: Tell<Notifications>) {
    translate(told)
    switch (told.method) {
      case 'account/rateLimits/updated':
        limits = told.params.rateLimits
        break
      case 'item/started':
        if (told.params.item.type === 'fileChange') changes.set(told.params.item.id, told.params.item.changes)
        break
      case 'item/completed':
        changes.delete(told.params.item.id)
        passOnQuestions(told.params.item).catch(error => finish(otherFailure('codex', error.message)))
        break
      case 'turn/started':
        if (told.params.threadId !== thread) break
        running = told.params.turn.id
        isBeginning = false
        turns.emit('started')
        break
      case 'turn/completed':
        if (told.params.threadId !== thread) break
        running = undefined
        if (told.params.turn.status !== 'completed' || openQuestions === 0)
          finish(endOf(told.params.turn, limits))
    }
  }

  async function passOnQuestions(item: ThreadItem) {
    if (item.type !== 'agentMessage' || !item.questions) return
    openQuestions++
    const text = await answerLater({ ask, emit }, item.id, item.questions).catch(() => '')
    const message = { text, attachments: [] }
    if (text && !(await steer(message))) {
      isBeginning = true
      await begin(server, turn, thread, message)
    }
    openQuestions--
    if (!text && !running) finish({ kind: 'completed' })
  }

  async function steer(message: AgentMessage) {
    if (isBeginning) await Promise.race([once(turns, 'started'), finished, server.closed])
    if (!running) return false
    const input = await userInput(message)
    const steered = server.call('turn/steer', {
      threadId: thread,
      expectedTurnId: running,
      clientUserMessageId: message.id,
      input,
    })
    return steered.then(
      () => true,
      () => false,
    )
  }

  async function start(): Promise<AgentEnd | undefined> {
    await entered
    await introduce(server)
    const opened = await openThread(server, turn)
    if ('kind' in opened) return opened
    thread = opened.thread.id
    emit({ kind: 'session', session: thread, model: opened.model })
    await begin(server, turn, thread, turn.message)
  }

  const entered = enterFolder(turn)
  const begun = start()

  async function perform(): Promise<AgentEnd> {
    try {
      const early = server.closed.then(() => otherFailure('codex', server.complaint()))
      return (await begun) ?? (await Promise.race([finished, early]))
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
    steer,
    tidy: async () => (await entered)(),
    async interrupt() {
      if (running) await server.call('turn/interrupt', { threadId: thread, turnId: running })
      else server.close()
    },
  }
}

function endOf(
  { status, error }: { status: string; error: TurnError | null },
  limits?: RateLimits,
): AgentEnd {
  if (status === 'completed') return { kind: 'completed' }
  if (error) return codexFailure(error, limits)
  return status === 'interrupted' ? { kind: 'stopped' } : otherFailure('codex', undefined)
}
