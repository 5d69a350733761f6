import type { CallToolResult } from '@modelcontextprotocol/sdk/types.js'
import { type OperationOutcome, operationReplySchema } from '@quorvane/operating-contracts'
import { z } from 'zod'
import { plainText } from '../plain-text.ts'
import type { ToolServer } from './connect.ts'

export type Reply = NonNullable<OperationOutcome['reply']>

/** What a tool answered, as an object or as a text of JSON. */
function answerOf({ structuredContent, content: [content] }: CallToolResult): unknown {
  return structuredContent ?? JSON.parse(content?.type === 'text' ? content.text : 'null')
}

type Said = { said: unknown } | { fault: string }

/** `fault` tells whoever develops the server why nothing was said. */
export async function ask(
  toolServer: ToolServer,
  tool: string,
  given: Record<string, unknown>,
  requestKey: string = crypto.randomUUID(),
): Promise<Said> {
  const answer = await toolServer.call(tool, given, requestKey).catch(() => null)
  if (!answer) return { fault: 'gave no answer' }
  if (answer.isError) {
    const [said] = answer.content
    const words = said?.type === 'text' && plainText(said.text.trim(), 200)
    return { fault: words ? `answered with an error (“${words}”)` : 'answered with an error' }
  }
  try {
    return { said: answerOf(answer) }
  } catch {
    return { fault: 'answered a text that is no JSON' }
  }
}

/** Servers may add fields of their own, and say `null` for what they have nothing for. */
const replySchema = z.object({
  status: operationReplySchema.shape.status,
  message: z
    .string()
    .nullish()
    .transform(message => plainText(message ?? '', 2000)),
})

/** What a tool replied to a request for a change; `fault` where no answer says what happened. */
export type Replied = { reply: Reply } | { reply: null; fault: string }

export async function askOnce(
  toolServer: ToolServer,
  tool: string,
  given: Record<string, unknown>,
  requestKey: string,
): Promise<Replied> {
  const answer = await ask(toolServer, tool, given, requestKey)
  if ('fault' in answer) return { reply: null, fault: answer.fault }
  const { data } = replySchema.safeParse(answer.said)
  if (!data) return { reply: null, fault: 'answered without one of the statuses that Quorvane knows' }
  const { status, message } = data
  return { reply: { status, ...(message && { message }) } }
}
