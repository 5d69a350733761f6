import { randomUUID } from 'node:crypto'
import { chooseModel } from '../engine-models.ts'
import type { MissionStage } from '../initiatives/records.ts'
import type { Engine } from '../records.ts'
import type { Store, Touch } from '../store/store.ts'
import { saveForLater, saveWords, speak } from '../turns/speak.ts'
import { touchConversation } from '../turns/touch-conversation.ts'
import { conversationById } from './conversation.ts'

export interface NewConversation {
  workspaceId: string
  kind: string
  title?: string | null
  objective: string
  stage?: MissionStage
  engine?: Engine
  model?: string
  effort?: string | null
  workingDirectory?: string | null
  /** The initiative that it works for. */
  initiativeId?: string
  /** The record that it is about. */
  subjectId?: string
}

/** Saves the conversation; nobody has spoken in it yet. */
export function createConversation(store: Store, conversation: NewConversation): string {
  const id = randomUUID()
  const at = store.now().toISOString()
  store.insert('conversations', {
    id,
    workspace_id: conversation.workspaceId,
    kind: conversation.kind,
    title: conversation.title,
    objective: conversation.objective,
    stage: conversation.stage,
    ...chooseModel(conversation.engine, conversation.model),
    tool_chosen: conversation.engine || conversation.model ? 1 : 0,
    effort: conversation.effort,
    working_directory: conversation.workingDirectory || null,
    initiative_id: conversation.initiativeId,
    subject_id: conversation.subjectId,
    created_at: at,
    updated_at: at,
  })
  return id
}

/** Saves the conversation and lets its first turn begin with the objective. */
export function openConversation(
  store: Store,
  touch: Touch,
  conversation: NewConversation & {
    userId: string | null
    mediaIds?: string[]
    /** What Quorvane says first. */
    foreword?: string
    /** Nobody answers yet. */
    silent?: boolean | undefined
    /** Writes what belongs to its kind before anyone speaks. */
    prepare?(id: string): void
  },
): string {
  const id = createConversation(store, conversation)
  conversation.prepare?.(id)
  const { userId, objective, mediaIds, foreword, silent } = conversation
  if (foreword) saveWords(store, conversationById(store, id), { userId: null, content: foreword })
  const said = { userId, content: objective, mediaIds }
  const opened = conversationById(store, id)
  const messageId = silent ? saveForLater(store, opened, said) : speak(store, touch, id, said)
  if (userId) store.run('UPDATE conversations SET opened_with = ? WHERE id = ?', messageId, id)
  if (silent) touchConversation(store, touch, opened)
  return id
}
