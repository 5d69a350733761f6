// What an agent can do in Quorvane itself. A tool lives in the domain that it works on, in a file of its own. The rooms
// whose agents have it name it; `company-tools.ts` lists what most of them share.
import type { z } from 'zod'
import type { Services } from '../context.ts'
import type { ConversationRow } from '../conversations/conversation.ts'
import type { Touch } from '../store/store.ts'
import type { RunRow } from '../turns/run.ts'

export interface ToolUse {
  services: Services
  accountId: string
  /** The turn in which the agent uses the tool, and the conversation that it belongs to. */
  run: RunRow
  conversation: ConversationRow
}

interface Described<Input extends z.ZodType> {
  name: string
  /** Written for the agent: what the tool does and when to use it. */
  description: string
  input: Input
}

interface Changing<Input extends z.ZodType> extends Described<Input> {
  readOnly?: false
  /** Asks others before anything is written, and refuses what they would refuse. */
  check?(use: ToolUse, input: z.output<Input>): Promise<void>
  /** Runs once for each call, inside its write. */
  run(use: ToolUse & { touch: Touch }, input: z.output<Input>): unknown
}

interface Reading<Input extends z.ZodType> extends Described<Input> {
  /** Changes nothing, so it may take its time, and a repeated call simply reads again. */
  readOnly: true
  run(use: ToolUse, input: z.output<Input>): unknown
}

export type AgentTool = Changing<z.ZodType> | Reading<z.ZodType>

export const agentTool = <Input extends z.ZodType>(tool: Changing<Input> | Reading<Input>) =>
  tool as unknown as AgentTool
