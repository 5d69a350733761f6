// What a device may tell of a turn. Every entry names its own id, so a report that is sent again completes what it
// told before.
import { z } from 'zod'
import { idOf, madeId } from '../store/record-id.ts'

const id = madeId
const ids = z.array(idOf('messages')).min(1).max(200)
const json = z.record(z.string(), z.unknown())
const count = z.int().nonnegative()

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
  resetsAt: z.iso.datetime({ offset: true }).nullable(),
})
const source = z.object({
  kind: z.string().max(100),
  ref: z.string().max(1000),
  includedWhy: z.string().max(1000),
  state: z.string().max(100),
  names: z.array(z.string()).max(200).optional(),
})

export const turnEntry = z.discriminatedUnion('kind', [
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
  /** The founder's messages that the agent has taken in, and those that came too late for it. */
  z.object({ kind: z.literal('heard'), messageIds: ids }),
  z.object({ kind: z.literal('unheard'), messageIds: ids }),
  /** What the turn was given on the device. */
  z.object({ kind: z.literal('sources'), sources: z.array(source).max(200) }),
  z.object({
    kind: z.literal('tokens'),
    tokens: z.object({ input: count, cached: count, output: count }),
    context: z.object({ used: count, window: count }).nullable(),
  }),
  z.object({ kind: z.literal('usage'), windows: z.array(usageWindow).max(10) }),
])
export type TurnEntry = z.infer<typeof turnEntry>
/** As a device writes it. */
export type ReportedEntry = z.input<typeof turnEntry>
