// What an agent says and does during its turn. Every entry names its own id, so a report that is sent
// again completes what it told before.
import { z } from 'zod'
import { type ConversationRow, conversationById } from '../conversations/conversation.ts'
import { addEvent } from '../conversations/events.ts'
import { nextMoment } from '../conversations/moment.ts'
import { routeOf } from '../conversations/rooms.ts'
import { notify } from '../notifications/notify.ts'
import { promptNews } from '../notifications/prompt-news.ts'
import { Refusal } from '../refusal.ts'
import { owned } from '../store/owned.ts'
import type { Store, Touch } from '../store/store.ts'
import { signedIn } from '../trpc.ts'
import type { RunRow } from '../turns/end-turn.ts'
import { touchConversation } from '../turns/touch-conversation.ts'

const id = z.string().min(1).max(128)
const json = z.record(z.string(), z.unknown())
const line = z.object({
  at: z.iso.datetime(),
  kind: z.enum(['say', 'edit', 'run', 'spawn', 'done', 'fail']),
  text: z.string(),
})
const agent = z.object({
  id,
  name: z.string(),
  role: z.enum(['lead', 'subagent']),
  spawnedBy: z.string().optional(),
  running: z.boolean(),
  steps: z.int(),
  lines: z.array(line).max(200),
})
const usageWindow = z.object({
  label: z.string(),
  usedPercent: z.number(),
  resetsAt: z.iso.datetime().nullable(),
})

const entry = z.discriminatedUnion('kind', [
  z.object({ kind: z.literal('message'), id, content: z.string() }),
  z.object({
    kind: z.literal('event'),
    id,
    type: z.enum(['tool_call', 'thinking', 'agent_note', 'agent_spawn', 'error']),
    title: z.string(),
    description: z.string().optional(),
    toolName: z.string().optional(),
    metadata: json.optional(),
  }),
  z.object({
    kind: z.literal('prompt'),
    id,
    asks: z.enum(['question', 'permission']),
    toolName: z.string(),
    input: json,
  }),
  z.object({ kind: z.literal('activity'), agents: z.array(agent).max(50) }),
  z.object({ kind: z.literal('diff'), diff: z.string().max(5_000_000) }),
  z.object({ kind: z.literal('session'), session: z.string().max(500) }),
  z.object({ kind: z.literal('usage'), windows: z.array(usageWindow).max(10) }),
])
type Entry = z.infer<typeof entry>

export const reportRunnerTurn = signedIn
  .input(z.object({ executionId: z.string(), entries: z.array(entry).min(1).max(500) }))
  .mutation(({ ctx: { store, account }, input }): void =>
    store.write(touch => {
      const run = owned<RunRow>(store, account.id, 'runs', input.executionId)
      if (run.finished_at) throw new Refusal('CONFLICT', 'This turn has ended.')
      const conversation = conversationById(store, run.conversation_id)
      for (const one of input.entries) take(store, touch, run, conversation, account.id, one)
      touchConversation(store, touch, conversation)
    }),
  )

function take(
  store: Store,
  touch: Touch,
  run: RunRow,
  conversation: ConversationRow,
  accountId: string,
  entry: Entry,
): void {
  const at = store.now().toISOString()
  switch (entry.kind) {
    case 'message': {
      const at = nextMoment(store, conversation.id)
      store.run(
        `INSERT INTO messages (id, workspace_id, conversation_id, role, content, run_id, created_at, updated_at)
         VALUES (?, ?, ?, 'Agent', ?, ?, ?, ?) ON CONFLICT (id) DO UPDATE
         SET content = excluded.content, updated_at = excluded.updated_at WHERE run_id = excluded.run_id`,
        entry.id,
        run.workspace_id,
        conversation.id,
        entry.content,
        run.id,
        at,
        at,
      )
      return
    }
    case 'event':
      addEvent(store, conversation, entry)
      return
    case 'prompt': {
      const isNew = store.run(
        `INSERT INTO prompts (id, workspace_id, conversation_id, run_id, kind, tool_name, input, created_at)
         VALUES (?, ?, ?, ?, ?, ?, ?, ?) ON CONFLICT (id) DO NOTHING`,
        entry.id,
        run.workspace_id,
        conversation.id,
        run.id,
        entry.asks,
        entry.toolName,
        JSON.stringify(entry.input),
        at,
      )
      if (!isNew) return
      store.run(`UPDATE runs SET status = 'AwaitingInput' WHERE id = ?`, run.id)
      touch({ workspaceId: run.workspace_id, entity: 'action', missionId: conversation.id })
      // An earlier entry of the same report may have named it.
      const { title, objective } = conversationById(store, conversation.id)
      notify(store, touch, run.workspace_id, {
        kind: 'prompt_pending',
        ...promptNews(entry, title ?? objective),
        route: routeOf(conversation),
        waitsFor: entry.id,
      })
      return
    }
    case 'activity':
      store.run(
        'UPDATE conversations SET activity = ? WHERE id = ?',
        JSON.stringify(entry.agents),
        conversation.id,
      )
      return
    case 'diff':
      store.run('UPDATE conversations SET diff = ? WHERE id = ?', entry.diff, conversation.id)
      return
    case 'session':
      store.run(
        'UPDATE conversations SET agent_session = ?, agent_session_device = ? WHERE id = ?',
        entry.session,
        run.device_id,
        conversation.id,
      )
      return
    case 'usage':
      store.run(
        'REPLACE INTO plan_usage (account_id, engine, windows, read_at) VALUES (?, ?, ?, ?)',
        accountId,
        run.engine,
        JSON.stringify(entry.windows),
        at,
      )
      return
  }
}
