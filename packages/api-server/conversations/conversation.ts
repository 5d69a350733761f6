import { excerpt, oneLine } from '@quorvane/operating-contracts'
import type { MissionStage } from '../initiatives/records.ts'
import type { Engine } from '../records.ts'
import { notFound } from '../refusal.ts'
import { owned } from '../store/owned.ts'
import type { Store } from '../store/store.ts'
import type { WorkspaceRow } from '../workspaces/workspace.ts'

/** One talk with an agent, whichever room it is held in. */
export interface ConversationRow {
  id: string
  workspace_id: string
  kind: string
  title: string | null
  objective: string
  /** The founder's message that began it; none where Quorvane spoke first. */
  opened_with: string | null
  outcome: string | null
  summary: string | null
  stage: MissionStage
  engine: Engine
  model: string
  /** Until somebody chose the agent tool, each turn takes one that is ready. */
  tool_chosen: 0 | 1
  effort: string | null
  device: 'cloud' | 'desktop'
  working_directory: string | null
  agent_session: string | null
  agent_session_device: string | null
  /** The agent no longer knows what was said before this message (its rowid). */
  forgotten: number
  /** What it works for. */
  initiative_id: string | null
  /** The record that it is about, where its kind of room has one: an agent's run, for example, its automation. */
  subject_id: string | null
  activity: string
  created_at: string
  updated_at: string
}

export const findConversation = (store: Store, accountId: string, id: string) =>
  owned<ConversationRow>(store, accountId, 'conversations', id)

/** For a conversation that is named together with its workspace. */
export function findConversationIn(store: Store, workspace: WorkspaceRow, id: string): ConversationRow {
  const conversation = findConversation(store, workspace.owner_id, id)
  if (conversation.workspace_id !== workspace.id) throw notFound('conversation')
  return conversation
}

/** A conversation read again inside a write, after its owner was checked. */
export const conversationById = (store: Store, id: string) =>
  store.get<ConversationRow>('SELECT * FROM conversations WHERE id = ?', id)!

/** The name by which other records mention a conversation. */
export const nameOf = (row: Pick<ConversationRow, 'title' | 'objective'>) =>
  row.title ?? excerpt(oneLine(row.objective), 80)

export const isClosed = (row: Pick<ConversationRow, 'stage'>) =>
  row.stage === 'Resolved' || row.stage === 'Abandoned'

/** The founder themselves, where agents may also work by a plan alone. */
export const hasFounderSpoken = (store: Store, { id }: Pick<ConversationRow, 'id'>) =>
  store.get('SELECT 1 FROM messages WHERE conversation_id = ? AND user_id IS NOT NULL', id) !== undefined

/**
 * In a message of their own, since the agent was last done: what they said before that allows nothing that others wrote since.
 * Nor does what they answered on a card, under its question: a stranger's letter may have made the agent ask. An answer that
 * was taken from a message begins with it; a card's message quotes the question.
 */
export const hasFounderWritten = (store: Store, { id }: Pick<ConversationRow, 'id'>) =>
  store.get(
    `SELECT 1 FROM messages m WHERE conversation_id = ? AND user_id IS NOT NULL AND NOT EXISTS (
       SELECT 1 FROM runs its JOIN runs r ON r.conversation_id = its.conversation_id AND r.rowid >= its.rowid
       WHERE its.id = m.run_id AND r.finished_at IS NOT NULL AND r.status = 'Completed')
     AND NOT EXISTS (
       SELECT 1 FROM prompts p, json_each(p.answer, '$.answers') given
       WHERE p.conversation_id = m.conversation_id AND p.said_in = m.id AND instr(given.value, m.content) <> 1)`,
    id,
  ) !== undefined
