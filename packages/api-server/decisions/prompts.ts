import { nameOf } from '../conversations/conversation.ts'
import { roomOf, routeOf } from '../conversations/room.ts'
import type { JsonObject } from '../records.ts'
import type { Store } from '../store/store.ts'
import type { RunPromptRecord } from './records.ts'

export interface PromptRow {
  id: string
  workspace_id: string
  conversation_id: string
  run_id: string
  kind: RunPromptRecord['kind']
  tool_name: string
  input: string
  created_at: string
  answered_at: string | null
}

type Row = PromptRow & {
  conversation_kind: string
  title: string | null
  objective: string
  subject_id: string | null
  initiative_id: string | null
  initiative_title: string | null
  initiative_objective: string | null
}

const OPEN = `SELECT p.*, c.kind AS conversation_kind, c.title, c.objective, c.initiative_id, c.subject_id,
    i.title AS initiative_title, i.objective AS initiative_objective
  FROM prompts p JOIN conversations c ON c.id = p.conversation_id
    LEFT JOIN conversations i ON i.id = c.initiative_id
  WHERE p.answered_at IS NULL`

const record = (row: Row): RunPromptRecord => {
  const own = { id: row.conversation_id, title: nameOf(row) }
  const mission =
    // Films are missions to the streams, too, and have a room of their own.
    roomOf(row.conversation_kind).path === '/initiatives'
      ? own
      : row.initiative_id && {
          id: row.initiative_id,
          title: nameOf({ title: row.initiative_title, objective: row.initiative_objective! }),
        }
  return {
    id: row.id,
    runId: row.run_id,
    kind: row.kind,
    toolName: row.tool_name,
    request: { input: JSON.parse(row.input) as JsonObject },
    createdAt: row.created_at,
    ...(row.conversation_kind === 'build' && { build: own }),
    ...(!mission &&
      row.conversation_kind !== 'build' && {
        room: {
          ...own,
          route: routeOf({ ...row, id: row.conversation_id, kind: row.conversation_kind }, row.run_id),
        },
      }),
    ...(mission && { missionId: mission.id, missionTitle: mission.title }),
  }
}

/** What a conversation asks, and the Builds that work for it. */
export const openPromptsOf = (store: Store, conversationId: string): RunPromptRecord[] =>
  store.all<Row>(`${OPEN} AND ? IN (c.id, c.initiative_id) ORDER BY p.rowid`, conversationId).map(record)

export const openPrompts = (store: Store, workspaceId: string): RunPromptRecord[] =>
  store.all<Row>(`${OPEN} AND p.workspace_id = ? ORDER BY p.rowid`, workspaceId).map(record)
