import { z } from 'zod'
import { type ConversationRow, isClosed, nameOf } from '../conversations/conversation.ts'
import { surfaceOf } from '../conversations/room.ts'
import type { RunStatus } from '../records.ts'
import { inWorkspace } from '../trpc.ts'
import { firstLine } from '../turns/last-reply.ts'
import { IS_DISCUSSION } from './discussion.ts'
import type { DiscussionPage } from './records.ts'

interface Row extends ConversationRow {
  /** Its place among all conversations by their last change; no two share one. */
  changed: number
  runStatus: RunStatus | null
  pendingPrompts: number
  lastReply: string | null
}

export const listWorkspaceDiscussions = inWorkspace
  .input(
    z.object({
      archived: z.boolean(),
      /** The `nextCursor` of the page before. */
      cursor: z
        .string()
        .regex(/^\d{1,15}$/, 'This page is not known.')
        .meta({ record: [], examples: ['1000'] })
        .optional(),
      limit: z.int().min(1).max(25).default(25),
    }),
  )
  .query(({ ctx: { store, workspace }, input }): DiscussionPage => {
    const { archived, cursor, limit } = input
    const rows = store.all<Row>(
      `SELECT c.*,
         (SELECT status FROM runs WHERE conversation_id = c.id ORDER BY rowid DESC LIMIT 1) AS runStatus,
         (SELECT count(*) FROM prompts WHERE conversation_id = c.id AND answered_at IS NULL) AS pendingPrompts,
         (SELECT substr(content, 1, 300) FROM messages WHERE conversation_id = c.id AND role = 'Agent'
           ORDER BY rowid DESC LIMIT 1) AS lastReply
       FROM conversations c
       WHERE c.workspace_id = ? AND ${IS_DISCUSSION}
         AND (c.stage IN ('Resolved', 'Abandoned')) = ? AND c.changed < ?
       ORDER BY c.changed DESC LIMIT ?`,
      workspace.id,
      archived ? 1 : 0,
      cursor ? Number(cursor) : Number.MAX_SAFE_INTEGER,
      limit + 1,
    )
    const page = rows.slice(0, limit)
    return {
      items: page.map(row => ({
        id: row.id,
        title: nameOf(row),
        updatedAt: row.updated_at,
        runStatus: row.runStatus,
        pendingPrompts: row.pendingPrompts,
        archived: isClosed(row),
        lastReply: row.lastReply && firstLine(row.lastReply),
        surface: surfaceOf(row.kind),
      })),
      nextCursor: rows.length > limit ? String(page.at(-1)!.changed) : null,
    }
  })
