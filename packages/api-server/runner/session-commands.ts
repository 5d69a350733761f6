import { z } from 'zod'
import { mayBegin } from '../builds/may-begin.ts'
import type { ConversationRow } from '../conversations/conversation.ts'
import { changeConversation } from '../conversations/conversation-options.ts'
import { reopen } from '../conversations/reopen.ts'
import { ENGINE_NAMES } from '../engine-models.ts'
import { Refusal } from '../refusal.ts'
import { once, requestId } from '../store/once.ts'
import type { Store } from '../store/store.ts'
import { inConversation } from '../trpc.ts'
import { resumeNoMore } from '../turns/resume-turns.ts'
import { COMMAND, openRun, speak } from '../turns/speak.ts'
import { hindrance } from './hindrance.ts'
import type { SessionCommand, SessionCommands } from './records.ts'
import { placeOf } from './turn-request.ts'

const OWN: SessionCommand[] = [
  {
    name: 'clear',
    description: 'Forget the conversation so far and start fresh',
    argumentHint: null,
    source: 'quorvane',
  },
  {
    name: 'compact',
    description: 'Shorten what the agent remembers',
    argumentHint: null,
    source: 'quorvane',
  },
  { name: 'model', description: 'Choose another model', argumentHint: null, source: 'quorvane' },
  { name: 'effort', description: 'Choose how hard the agent thinks', argumentHint: null, source: 'quorvane' },
]

const answer = z.array(
  z.object({
    name: z.string(),
    description: z.string().default(''),
    argumentHint: z
      .string()
      .nullish()
      .transform(hint => hint ?? null),
    source: z.string().default('agent'),
  }),
)

/** Asks the device each time: only the agent tool there knows its commands. */
export const listSessionCommands = inConversation.query(async ({ ctx }): Promise<SessionCommands> => {
  const { runners, account, conversation } = ctx
  const { engine } = conversation
  const why = hindrance(runners.deviceOf(account.id, conversation))
  if (why) return { commands: OWN, unavailable: why }
  try {
    const told = await runners.ask(
      account.id,
      executionId => ({
        kind: 'commands',
        executionId,
        workspaceId: conversation.workspace_id,
        engine,
        conversation: placeOf(conversation),
      }),
      { home: conversation },
    )
    return { commands: [...OWN, ...answer.parse(told)], unavailable: null }
  } catch (cause) {
    const unavailable =
      cause instanceof Refusal ? cause.message : `${ENGINE_NAMES[engine]} did not tell its commands.`
    return { commands: OWN, unavailable }
  }
})

const command = z
  .string()
  .trim()
  .regex(/^\//, 'A command begins with “/”.')
  .max(20_000)
  .meta({ examples: ['/help'] })

export const runSessionCommand = inConversation
  .input(z.object({ command, requestId }))
  .mutation(({ ctx: { store, account, conversation }, input }): void =>
    runCommand(store, conversation, account.id, input),
  )

export const compactMissionSession = inConversation
  .input(z.object({ requestId }))
  .mutation(({ ctx: { store, account, conversation }, input }): void =>
    runCommand(store, conversation, account.id, { ...input, command: '/compact' }),
  )

function runCommand(
  store: Store,
  conversation: ConversationRow,
  userId: string,
  request: { command: string; requestId?: string },
) {
  store.write(touch =>
    once(
      store,
      conversation.workspace_id,
      'runSessionCommand',
      { ...request, sessionId: conversation.id },
      () => {
        requireIdle(store, conversation)
        reopen(store, touch, conversation)
        if (!mayBegin(store, conversation))
          throw new Refusal('CONFLICT', 'This Build still waits, so it can run no command yet.')
        speak(store, touch, conversation.id, { userId, content: request.command }, COMMAND)
      },
    ),
  )
}

/** The next turn starts a new session of the agent tool; the transcript stays. */
export const clearMissionSession = inConversation.mutation(({ ctx: { store, conversation } }): void =>
  store.write(touch => {
    requireIdle(store, conversation)
    resumeNoMore(store, touch, conversation)
    store.run('UPDATE messages SET heard = 1 WHERE conversation_id = ? AND queued = 0', conversation.id)
    const last = store.get<{ id: number | null }>(
      'SELECT max(rowid) AS id FROM messages WHERE conversation_id = ?',
      conversation.id,
    )
    changeConversation(store, conversation, { agent_session: null, forgotten: last?.id ?? 0 })
  }),
)

function requireIdle(store: Store, conversation: ConversationRow) {
  if (openRun(store, conversation.id))
    throw new Refusal('CONFLICT', 'The agent is at work. Stop it first, or wait until it is done.')
}
