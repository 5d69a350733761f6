// One turn of an agent on this device, from the claimed request to its end. The engine does the thinking; this lane
// gives it its place and words, tells the server what happens, and brings the founder's answers and further words.
import { randomUUID } from 'node:crypto'
import type { ReportedEntry, RunnerSignal, TurnMessage, TurnRequest } from '@quorvane/api-server'
import type {
  AgentEnd,
  AgentTurn,
  FailureReason,
  RunningTurn,
  StartTurn,
  TurnHost,
} from '../engines/engine.ts'
import { createActivity } from './activity.ts'
import { folderDiff } from './folder-diff.ts'
import { createFounderPrompts } from './founder-prompts.ts'
import { createNarrator } from './narrator.ts'
import { createReporter } from './reporter.ts'
import { openingWords, type ReadFile, spoken } from './words.ts'
import { FolderGone, folderSources, type TurnPlace } from './working-folder.ts'

/** What a turn needs of the API server; every call may be repeated until it is answered. */
export interface TurnServer {
  report(entries: ReportedEntry[]): Promise<{ ended: boolean } | null>
  /** What the founder said in this turn. */
  messages(): Promise<TurnMessage[] | null>
  callTool(call: { callId: string; name: string; input: unknown }): Promise<unknown>
  readFile: ReadFile
}

export interface TurnContext {
  executionId: string
  request: TurnRequest
  server: TurnServer
  startTurn: StartTurn
  place: Promise<TurnPlace>
  signal: AbortSignal
}

export interface TurnFailure {
  kind: 'failed'
  message: string
  reason?: 'folder-gone' | 'tool-away' | 'device-gone'
  /** When the agent tool serves again. */
  until?: string
  /** The founder must install, update or sign in to it first. */
  needsSetUp?: true
  /** It serves, but not with this model. */
  needsOtherModel?: true
  /** It can't reach its service. */
  isOffline?: true
}

const NEEDS_SET_UP: FailureReason[] = ['missing', 'signed-out', 'outdated']

/** The agent tool serves nobody for now: whoever asks again at once gets the same answer. */
const AWAY: FailureReason[] = [...NEEDS_SET_UP, 'limit-reached', 'offline', 'model-unavailable']

function failureOf(end: Extract<AgentEnd, { kind: 'failed' }>): TurnFailure {
  const { message, reason, until } = end
  if (reason === 'folder-gone') return { kind: 'failed', message, reason }
  return AWAY.includes(reason)
    ? {
        kind: 'failed',
        message,
        reason: 'tool-away',
        ...(until && { until }),
        ...(NEEDS_SET_UP.includes(reason) && { needsSetUp: true }),
        ...(reason === 'model-unavailable' && { needsOtherModel: true }),
        ...(reason === 'offline' && { isOffline: true }),
      }
    : { kind: 'failed', message }
}

const DIFF_EVERY_MS = 3000
/**
 * A founder who is out for lunch finds the question as it was: once the machine slept, a whole turn asks it anew. Others of
 * the turn's agents may still work meanwhile, and tell of it.
 */
const SILENT_MS = 60 * 60_000
const NAMES = { claude: 'Claude', codex: 'Codex', deepseek: 'DeepSeek' }
const CLOSED = 'Quorvane was closed or this device went to sleep during the turn.'

export function takeTurn(context: TurnContext) {
  const { executionId, request, server, place, signal } = context
  const isBuild = request.conversation === 'build'
  const activity = createActivity(NAMES[request.engine])
  const narrator = createNarrator(executionId, activity.nameOf)
  const letGo = new AbortController()
  const ending = AbortSignal.any([signal, letGo.signal])
  const reporter = createReporter(async entries => {
    // The founder stopped it and the signal got lost: nobody waits for this turn any more.
    if ((await server.report(entries))?.ended) letGo.abort()
  })
  const prompts = createFounderPrompts(({ id, asks, toolName, input }) => {
    const shown = asks === 'question' ? 'Question' : toolName
    reporter.tell({ kind: 'prompt', id, asks, toolName: shown, input })
    void reporter.flush()
  })

  const opening = request.messages.map(message => message.id)
  const known = new Set(opening)
  let running: RunningTurn | null = null
  let begin = () => {}
  const begun = new Promise<void>(resolve => {
    begin = resolve
  })
  /** What the agent has read and not answered yet. */
  let unanswered = opening
  /** What it was given while it worked, by the id under which it tells that it reads it. */
  const given = new Map<string, string[]>()
  let steering: Promise<void> = Promise.resolve()
  /** The agent takes no more words; what is said from now on waits at the server for the next turn. */
  let isOver = false
  let diffTimer: NodeJS.Timeout | undefined
  let toldAt = Date.now()

  const host: TurnHost = {
    onEvent(event) {
      toldAt = Date.now()
      reporter.tell(...narrator.entriesOf(event))
      if (isBuild && activity.follow(event)) reporter.tell({ kind: 'activity', agents: activity.agents() })
      if (event.kind === 'taken') unanswered = [...unanswered, ...(given.get(event.id) ?? [])]
      // An answer proves that the words arrived; until then the next turn would say them again.
      if (unanswered.length && 'agent' in event && event.agent === null) {
        reporter.tell({ kind: 'heard', messageIds: unanswered })
        unanswered = []
      }
      if (isBuild && event.kind === 'tool-result') diffSoon()
    },
    ask: prompt => prompts.ask({ ...prompt, id: narrator.idOf(prompt.id) }),
  }

  function diffSoon() {
    diffTimer ??= setTimeout(() => void tellDiff(), DIFF_EVERY_MS).unref()
  }
  async function tellDiff() {
    clearTimeout(diffTimer)
    diffTimer = undefined
    const diff = await place.then(({ folder }) => folderDiff(folder)).catch(() => null)
    if (diff !== null) reporter.tell({ kind: 'diff', diff })
  }

  async function run(): Promise<AgentEnd> {
    const { folder, attachments, readable = [], notice } = await place
    const turn: Omit<AgentTurn, 'message' | 'resume'> = {
      engine: request.engine,
      model: request.model,
      effort: request.effort,
      compactAt: request.compactAt,
      folder,
      readable: [attachments, ...readable],
      website: request.website,
      mayEdit: isBuild,
      instructions: request.instructions,
      tools: request.tools.map(tool => ({
        ...tool,
        async invoke(input) {
          // What the agent said before stands before what the tool does.
          await reporter.flush()
          return server.callTool({ callId: randomUUID(), name: tool.name, input })
        },
      })),
    }
    const attempt = async (resume: string | null) => {
      const message = await openingWords(
        request,
        { afresh: !resume, notice },
        { folder: attachments, read: server.readFile },
      )
      if (ending.aborted) return { kind: 'stopped' } as const
      running = context.startTurn({ ...turn, message, resume }, host)
      begin()
      const stop = () => void running?.stop()
      ending.addEventListener('abort', stop, { once: true })
      return running.ended.finally(() => ending.removeEventListener('abort', stop))
    }
    const first = attempt(request.resume)
    // One of its own is empty.
    if (request.workingDirectory && !notice)
      void begun.then(() => folderSources(folder)).then(reporter.tell, () => {})
    const end = await first
    const isGone = end.kind === 'failed' && end.reason === 'session-gone' && request.resume
    return isGone ? attempt(null) : end
  }

  /** Says to the working agent what the founder added; what comes too late waits for the next turn. */
  async function steer() {
    const said = (await server.messages()) ?? []
    const fresh = said.filter(message => !known.has(message.id))
    if (!fresh.length) return
    const messageIds = fresh.map(message => message.id)
    for (const id of messageIds) known.add(id)
    await begun
    const wordsId = randomUUID()
    given.set(wordsId, messageIds)
    if (await tellAgent(wordsId, fresh).catch(() => false)) return
    // They go back to where they waited, and come along with whatever is said next.
    for (const id of messageIds) known.delete(id)
    reporter.tell({ kind: 'unheard', messageIds })
    // What is said next fetches them again: told later, they would wait there although the agent heard them.
    await reporter.flush()
  }
  async function tellAgent(id: string, messages: TurnMessage[]) {
    const { attachments } = await place
    const words = await spoken(messages, { folder: attachments, read: server.readFile })
    return (await running?.steer({ ...words, id })) ?? false
  }

  async function finish(): Promise<{ kind: 'completed' } | TurnFailure> {
    const end = await run().catch(
      (error): AgentEnd => ({
        kind: 'failed',
        reason: error instanceof FolderGone ? 'folder-gone' : 'other',
        message: sentenceOf(error),
      }),
    )
    isOver = true
    begin()
    prompts.end()
    const failure = end.kind === 'failed' ? end.message : end.kind === 'stopped' ? CLOSED : null
    await steering
    if (isBuild) {
      activity.end(failure)
      reporter.tell({ kind: 'activity', agents: activity.agents() })
      await tellDiff()
    }
    await reporter.flush()
    if (end.kind === 'failed') return failureOf(end)
    return end.kind === 'stopped'
      ? { kind: 'failed', message: CLOSED, reason: 'device-gone' }
      : { kind: 'completed' }
  }

  return {
    settled: finish(),
    hear(heardSignal: RunnerSignal) {
      if (heardSignal.kind === 'prompt-answer') {
        const { promptId, answer, messageId } = heardSignal
        if (prompts.hear(promptId, answer) && messageId) unanswered = [...unanswered, messageId]
      }
      if (heardSignal.kind === 'steer' && !isOver)
        steering = steering
          .then(steer)
          .catch(error => console.warn('A message did not reach the agent:', error))
    },
    asking: prompts.waiting,
    /** For the founder, and for nothing else. */
    isWaiting: () => prompts.waiting().length > 0 && Date.now() - toldAt > SILENT_MS,
  }
}

const sentenceOf = (error: unknown) =>
  error instanceof Error && error.message ? error.message : 'The turn stopped before finishing.'

export type TakenTurn = ReturnType<typeof takeTurn>
