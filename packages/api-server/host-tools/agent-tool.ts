// What an agent can do in Quorvane itself. A tool lives in the domain that it works on, in a file of its own. The rooms
// whose agents have it name it; `company-tools.ts` lists what most of them share.
import type { z } from 'zod'
import { timezoneOf } from '../account/clock.ts'
import type { Services } from '../context.ts'
import type { ConversationRow } from '../conversations/conversation.ts'
import type { Touch } from '../store/store.ts'
import { byClock } from '../text.ts'
import type { RunRow } from '../turns/run.ts'
import { inPages, type Page, pageInput } from './pages.ts'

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

interface Reading<Input extends z.ZodType, Given = z.output<Input>> extends Described<Input> {
  /** Changes nothing, so it may take its time, and a repeated call simply reads again. */
  readOnly: true
  /** It answers with another system's records, whose times that one may compare as it wrote them. */
  isOutside?: true
  /** The answer may be of any length: it goes out in pages. */
  run(use: ToolUse, input: Given): unknown
}
type InPages<Input extends z.ZodType> = Reading<Input, z.output<Input> & Page>

export type AgentTool = Changing<z.ZodType> | Reading<z.ZodType>

export const agentTool = <Input extends z.ZodObject>(tool: Changing<Input> | InPages<Input>) => {
  const known = tool.readOnly ? readingInPages(tool) : tool
  // A field that a tool doesn't know is refused: passed over in silence, it would be told to the founder as done.
  return { ...known, input: known.input.strict() } as unknown as AgentTool
}

const readingInPages = <Input extends z.ZodObject>(tool: InPages<Input>) => ({
  ...tool,
  input: tool.input.extend(pageInput.shape),
  async run(use: ToolUse, input: z.output<Input> & Page) {
    const answer = await tool.run(use, input)
    const timezone = timezoneOf(use.services.store, use.conversation.workspace_id)
    return inPages(tool.isOutside ? answer : byClock(answer, timezone), input.offset)
  },
})
