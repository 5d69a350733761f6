import { compactionSize, currentSessionModel, dayIn, sessionEfforts } from '@quorvane/operating-contracts'
import { timezoneOf } from '../account/clock.ts'
import { type ConversationRow, conversationById } from '../conversations/conversation.ts'
import { roomOf } from '../conversations/room.ts'
import { chosenPosture } from '../operating-documents/posture.ts'
import type { Store } from '../store/store.ts'
import { localTime } from '../text.ts'
import { givenTo } from '../turns/given/given.ts'
import { addSources } from '../turns/receipt.ts'
import type { RunRow } from '../turns/run.ts'
import { COMMAND } from '../turns/speak.ts'
import { workingDirectoriesOf } from '../workspaces/working-directories.ts'
import type { TurnMessage, TurnRequest } from './records.ts'

/** All that a device needs for a turn. */
export function turnRequest(store: Store, run: RunRow, deviceId: string): TurnRequest {
  const conversation = conversationById(store, run.conversation_id)
  const { workspace_id: workspaceId } = conversation
  const { slug, accountId, website } = store.get<{ slug: string; accountId: string; website: string | null }>(
    'SELECT slug, owner_id AS accountId, website FROM workspaces WHERE id = ?',
    workspaceId,
  )!
  const { sources, ...given } = givenTo(store, conversation)
  addSources(store, run.id, sources)
  return {
    workspaceId,
    workspaceSlug: slug,
    ...placeOf(conversation),
    ...(roomOf(conversation.kind).readsFolders && {
      readableFolders: workingDirectoriesOf(store, workspaceId),
    }),
    website,
    engine: run.engine,
    model: currentSessionModel(run.model),
    // One that was chosen for another model stays with the conversation, but this model would refuse it.
    effort: sessionEfforts(run.model).find(effort => effort === conversation.effort) ?? null,
    compactAt: compactionSize(chosenPosture(store, { accountId, workspaceId })).tokens,
    messages: messagesOfTurn(store, run),
    isCommand: run.trigger_source === COMMAND,
    resume: conversation.agent_session_device === deviceId ? conversation.agent_session : null,
    ...given,
  }
}

/** What a device needs to find the conversation's folder. */
export const placeOf = (conversation: ConversationRow) => ({
  sessionId: conversation.id,
  conversation: conversation.kind,
  workingDirectory: conversation.working_directory,
})

/**
 * Without what it hears as the answer to its questions, unless files came along. What was said on another day bears its time: an agent hears a refusal with its next turn, and was told the time when that
 * began. “Not this week” is about the week in which the founder said it.
 */
export function messagesOfTurn(store: Store, run: RunRow): TurnMessage[] {
  const timezone = timezoneOf(store, run.workspace_id)
  const dayOf = (at: string) => dayIn(new Date(at), timezone)
  const days = [dayOf(run.created_at), dayOf(store.now().toISOString())]
  const isOld = (at: string) => run.trigger_source !== COMMAND && days.some(day => day !== dayOf(at))
  return store
    .all<Omit<TurnMessage, 'attachments'> & { attachments: string; at: string; isSaid: 0 | 1 }>(
      `SELECT m.id, m.content, iif(m.user_id IS NULL, 'quorvane', 'founder') AS "from", m.created_at AS at,
         m.user_id IS NOT NULL OR EXISTS (SELECT 1 FROM conversation_events e WHERE e.id = m.id) AS isSaid,
         (SELECT json_group_array(json_object('id', f.id, 'title', f.title, 'mimeType', f.mime_type))
           FROM json_each(m.media_ids) named JOIN media f ON f.id = named.value) AS attachments
       FROM messages m WHERE m.run_id = ? AND m.role = 'User' AND (m.media_ids <> '[]'
         OR NOT EXISTS (SELECT 1 FROM prompts WHERE run_id = m.run_id AND said_in = m.id)) ORDER BY m.rowid`,
      run.id,
    )
    .map(({ at, isSaid, attachments, ...message }) => ({
      ...message,
      attachments: JSON.parse(attachments) as TurnMessage['attachments'],
      ...(isSaid && isOld(at) && { saidAt: localTime(at, timezone) }),
    }))
}
