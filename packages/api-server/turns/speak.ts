import { randomUUID } from 'node:crypto'
import { type ConversationRow, conversationById } from '../conversations/conversation.ts'
import { nextMoment } from '../conversations/moment.ts'
import { roomOf } from '../conversations/room.ts'
import { settle } from '../notifications/notify.ts'
import type { Store, Touch } from '../store/store.ts'
import { answerInWords } from './answer-prompt.ts'
import type { RunRow } from './run.ts'
import { touchConversation } from './touch-conversation.ts'

export interface Said {
  /** None for the system's own words. */
  userId: string | null
  content: string
  mediaIds?: string[]
}

type Talk = Pick<ConversationRow, 'id' | 'workspace_id'>

/** Saves a message that the agent hears with its next turn. */
export function saveWords(store: Store, conversation: Talk, said: Said): string {
  const at = nextMoment(store, conversation.id)
  const id = randomUUID()
  store.insert('messages', {
    id,
    workspace_id: conversation.workspace_id,
    conversation_id: conversation.id,
    role: 'User',
    user_id: said.userId,
    content: said.content,
    media_ids: JSON.stringify(said.mediaIds ?? []),
    queued: 1,
    created_at: at,
    updated_at: at,
  })
  return id
}

/** Saves a message that starts no turn, now or later; still, the next one hears it. */
export function saveForLater(store: Store, conversation: Talk, said: Said): string {
  const id = saveWords(store, conversation, said)
  store.run('UPDATE messages SET queued = 0 WHERE id = ?', id)
  return id
}

/** Saves words that answer what a turn asks. Until its agent has heard the answer, the next turn would say them again. */
export function saveAnswer(store: Store, conversation: Talk, runId: string, said: Said): string {
  const id = saveWords(store, conversation, said)
  comesAsAnswer(store, id, runId)
  return id
}

const comesAsAnswer = (store: Store, id: string, runId: string) =>
  store.run('UPDATE messages SET queued = 0, run_id = ? WHERE id = ?', runId, id)

export const mayBegin = (store: Store, conversation: ConversationRow, goesOn = false) =>
  roomOf(conversation.kind).mayBegin?.(store, conversation, goesOn) ?? true

/** Saves a message for the agent: it starts a turn, is heard by the one under way, or waits until one may begin. */
export function speak(
  store: Store,
  touch: Touch,
  conversationId: string,
  said: Said,
  trigger = 'founder',
): string {
  const conversation = conversationById(store, conversationId)
  if (said.userId) settle(store, touch, conversation.workspace_id, conversationId)
  const open = openRun(store, conversationId)
  const id = (!open && unheardBefore(store, conversationId, said)) || saveWords(store, conversation, said)
  if (open) {
    // Files come only with the message itself.
    if (said.userId && answerInWords(store, touch, open.id, said.content, id) && !said.mediaIds?.length)
      comesAsAnswer(store, id, open.id)
    touchConversation(store, touch, conversation)
    store.callDevices({ workspaceId: conversation.workspace_id, work: open.id })
  } else if (!mayBegin(store, conversation)) {
    // Words that a failed turn had taken wait again.
    store.run('UPDATE messages SET queued = 1 WHERE id = ?', id)
    touchConversation(store, touch, conversation)
  } else startTurn(store, touch, conversation, trigger, id)
  return id
}

/** The founder sends again what a failed turn could not tell the agent: it stands there already. */
function unheardBefore(store: Store, conversationId: string, { userId, content, mediaIds }: Said) {
  if (!userId || mediaIds?.length) return null
  const latest = store.get<{ id: string; content: string; user_id: string | null; heard: 0 | 1 }>(
    'SELECT id, content, user_id, heard FROM messages WHERE conversation_id = ? ORDER BY rowid DESC LIMIT 1',
    conversationId,
  )
  const isSame = latest?.user_id === userId && latest.content === content && !latest.heard
  return isSame ? latest.id : null
}

export const openRun = (store: Store, conversationId: string) =>
  store.get<RunRow>('SELECT * FROM runs WHERE conversation_id = ? AND finished_at IS NULL', conversationId)

export const hasWaitingWords = (store: Store, conversationId: string) =>
  !!store.get('SELECT 1 FROM messages WHERE conversation_id = ? AND queued = 1', conversationId)

/** The type of an event that shows a decision, which may answer what an agent asked. */
export const DECISION = 'approval'

/** The message `m` may answer what its agent waits for; how other work went, of which it is told too, doesn't. */
const MAY_ANSWER = `(m.user_id IS NOT NULL
  OR NOT EXISTS (SELECT 1 FROM conversation_events e WHERE e.id = m.id AND e.type <> '${DECISION}'))`

export const hasWaitingAnswer = (store: Store, conversationId: string) =>
  !!store.get(
    `SELECT 1 FROM messages m WHERE conversation_id = ? AND queued = 1 AND ${MAY_ANSWER}`,
    conversationId,
  )

/** A command of the agent tool must be all that is said in its turn. */
export const COMMAND = 'command'

export function startTurn(
  store: Store,
  touch: Touch,
  conversation: ConversationRow,
  trigger: string,
  messageId?: string,
) {
  // Whatever sets it going again, its agent no longer waits for a reply.
  settle(store, touch, conversation.workspace_id, conversation.id)
  const run = { id: randomUUID(), conversation_id: conversation.id, trigger_source: trigger }
  store.insert('runs', {
    ...run,
    workspace_id: conversation.workspace_id,
    ...toolOf(store, conversation),
    status: 'Queued',
    created_at: store.now().toISOString(),
  })
  if (trigger === COMMAND)
    store.run('UPDATE messages SET queued = 0, run_id = ? WHERE id = ?', run.id, messageId!)
  else takeWords(store, run)
  touchConversation(store, touch, conversation)
  store.callDevices({ workspaceId: conversation.workspace_id, work: run.id })
}

/** What the founder chose since its last turn works from now on; another agent tool is told the history instead. */
function toolOf(store: Store, conversation: ConversationRow) {
  const { engine, model } = roomOf(conversation.kind).toolOf?.(store, conversation) ?? conversation
  if (engine !== conversation.engine || model !== conversation.model)
    store.run(
      `UPDATE conversations SET agent_session = CASE engine WHEN ? THEN agent_session END,
         engine = ?, model = ?, tool_chosen = 1 WHERE id = ?`,
      engine,
      engine,
      model,
      conversation.id,
    )
  return { engine, model }
}

/** A turn takes whatever the agent has not heard yet, also what an earlier turn could not tell it. */
export function takeWords(
  store: Store,
  run: Pick<RunRow, 'id' | 'conversation_id' | 'trigger_source'>,
): number {
  if (run.trigger_source === COMMAND) return 0
  store.run(
    `UPDATE runs SET waits_for_reply = 0 WHERE id = ? AND EXISTS (SELECT 1 FROM messages m
       WHERE m.conversation_id = runs.conversation_id AND role = 'User' AND heard = 0 AND run_id IS NOT runs.id
         AND ${MAY_ANSWER})`,
    run.id,
  )
  return store.run(
    `UPDATE messages SET queued = 0, run_id = ? WHERE conversation_id = ? AND role = 'User' AND heard = 0`,
    run.id,
    run.conversation_id,
  )
}
