import { z } from 'zod'
import { keepWorkingDiff } from '../builds/working-diff.ts'
import { type ConversationRow, conversationById } from '../conversations/conversation.ts'
import { addEvent } from '../conversations/events.ts'
import { nextMoment } from '../conversations/moment.ts'
import { decisionRouteOf, roomOf } from '../conversations/room.ts'
import { notify } from '../notifications/notify.ts'
import { promptNews } from '../notifications/prompt-news.ts'
import { owned } from '../store/owned.ts'
import { idOf } from '../store/record-id.ts'
import type { Store, Touch } from '../store/store.ts'
import { signedIn } from '../trpc.ts'
import { lastRun } from '../turns/current-run.ts'
import { addSources } from '../turns/receipt.ts'
import type { RunRow } from '../turns/run.ts'
import { touchConversation } from '../turns/touch-conversation.ts'
import { type TurnEntry, turnEntry } from './turn-entries.ts'

interface Reported {
  store: Store
  touch: Touch
  accountId: string
  run: RunRow
  conversation: ConversationRow
}

/** Saves what the agent says and does. Of a turn that has ended only its last words count, and what it left changed. */
export const reportRunnerTurn = signedIn
  .input(z.object({ executionId: idOf('runs'), entries: z.array(turnEntry).min(1).max(500) }))
  .mutation(({ ctx: { store, account }, input }): { ended: boolean } =>
    store.write(touch => {
      const run = owned<RunRow>(store, account.id, 'runs', input.executionId)
      const conversation = conversationById(store, run.conversation_id)
      const ended = !!run.finished_at
      for (const entry of input.entries)
        if (!ended || isSpoken(entry) || isLeft(store, run, entry))
          take({ store, touch, accountId: account.id, run, conversation }, entry)
      touchConversation(store, touch, conversation)
      if (input.entries.some(isStep)) roomOf(conversation.kind).stepTaken?.(store, touch, conversation)
      return { ended }
    }),
  )

/** What an answer was to belongs to it, or the next turn would say it again. */
const isSpoken = (entry: TurnEntry) =>
  entry.kind === 'message' || entry.kind === 'heard' || (entry.kind === 'event' && entry.type !== 'thinking')

/** A stopped agent's device looks at the folder once it is at rest. A later turn tells what lies there since. */
const isLeft = (store: Store, run: RunRow, entry: TurnEntry) =>
  entry.kind === 'diff' && lastRun(store, run.conversation_id)?.id === run.id

const isStep = (entry: TurnEntry) =>
  entry.kind === 'prompt' || (entry.kind === 'event' && entry.type === 'tool_call')

type Entry<Kind> = Extract<TurnEntry, { kind: Kind }>

const take = (reported: Reported, entry: TurnEntry) =>
  (TAKE[entry.kind] as (reported: Reported, entry: TurnEntry) => void)(reported, entry)

const TAKE: { [Kind in TurnEntry['kind']]: (reported: Reported, entry: Entry<Kind>) => void } = {
  message({ store, run, conversation }, { id, content }) {
    const at = nextMoment(store, conversation.id)
    store.run(
      `INSERT INTO messages (id, workspace_id, conversation_id, role, content, run_id, created_at, updated_at)
       VALUES (?, ?, ?, 'Agent', ?, ?, ?, ?) ON CONFLICT (id) DO UPDATE
       SET content = excluded.content, updated_at = excluded.updated_at
       WHERE run_id = excluded.run_id AND content <> excluded.content`,
      id,
      run.workspace_id,
      conversation.id,
      content,
      run.id,
      at,
      at,
    )
  },
  event: ({ store, conversation }, event) => addEvent(store, conversation, event),
  prompt: askFounder,
  activity: ({ store, conversation }, { agents }) =>
    change(store, 'conversations', conversation.id, { activity: JSON.stringify(agents) }),
  diff: ({ store, conversation }, { diff }) => keepWorkingDiff(store, conversation.id, diff),
  session: ({ store, run, conversation }, { session }) =>
    change(store, 'conversations', conversation.id, {
      agent_session: session,
      agent_session_device: run.device_id,
    }),
  // Since its turn was given up, it may wait to be said again.
  heard: (reported, { messageIds }) => mark(reported, messageIds, 'heard = 1, queued = 0'),
  unheard: (reported, { messageIds }) => mark(reported, messageIds, 'queued = 1, heard = 0, run_id = NULL'),
  sources: ({ store, run }, { sources }) => addSources(store, run.id, sources),
  tokens: ({ store, run }, { tokens, context }) =>
    change(store, 'runs', run.id, { tokens: JSON.stringify({ ...tokens, context }) }),
  usage: ({ store, accountId, run }, { windows }) =>
    store.run(
      'REPLACE INTO plan_usage (account_id, engine, windows, read_at) VALUES (?, ?, ?, ?)',
      accountId,
      run.engine,
      JSON.stringify(windows),
      store.now().toISOString(),
    ),
}

function change(
  store: Store,
  table: 'conversations' | 'runs',
  id: string,
  values: Record<string, string | null>,
) {
  const columns = Object.keys(values).map(column => `${column} = ?`)
  store.run(`UPDATE ${table} SET ${columns.join(', ')} WHERE id = ?`, ...Object.values(values), id)
}

function mark({ store, run }: Reported, messageIds: string[], as: string) {
  store.run(
    `UPDATE messages SET ${as} WHERE run_id = ? AND role = 'User' AND id IN (SELECT value FROM json_each(?))`,
    run.id,
    JSON.stringify(messageIds),
  )
}

function askFounder({ store, touch, run, conversation }: Reported, prompt: Entry<'prompt'>) {
  const isNew = store.run(
    `INSERT INTO prompts (id, workspace_id, conversation_id, run_id, kind, tool_name, input, created_at)
     VALUES (?, ?, ?, ?, ?, ?, ?, ?) ON CONFLICT (id) DO NOTHING`,
    prompt.id,
    run.workspace_id,
    conversation.id,
    run.id,
    prompt.asks,
    prompt.toolName,
    JSON.stringify(prompt.input),
    store.now().toISOString(),
  )
  if (!isNew) return
  store.run(`UPDATE runs SET status = 'AwaitingInput' WHERE id = ?`, run.id)
  touch({ workspaceId: run.workspace_id, entity: 'action', missionId: conversation.id })
  // An earlier entry of the same report may have named it.
  const { title, objective } = conversationById(store, conversation.id)
  notify(store, touch, run.workspace_id, {
    kind: 'prompt_pending',
    ...promptNews(prompt, title ?? objective),
    route: decisionRouteOf(conversation),
    waitsFor: prompt.id,
  })
}
