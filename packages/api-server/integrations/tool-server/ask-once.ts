import type { CallToolResult } from '@modelcontextprotocol/sdk/types.js'
import { type OperationOutcome, operationReplySchema } from '@quorvane/operating-contracts'
import type { z } from 'zod'
import { plainText } from '../plain-text.ts'
import type { ToolServer } from './connect.ts'

export type Reply = NonNullable<OperationOutcome['reply']>

/** What a tool answered, as an object or as a text of JSON. */
export function answerOf({ structuredContent, content: [content] }: CallToolResult): unknown {
  return structuredContent ?? JSON.parse(content?.type === 'text' ? content.text : 'null')
}

/** Asks for a change. None when no answer came that says what happened. */
export async function askOnce<Answer extends Reply = Reply>(
  toolServer: ToolServer,
  tool: string,
  given: Record<string, unknown>,
  requestKey: string,
  schema: z.ZodType<Answer> = operationReplySchema as unknown as z.ZodType<Answer>,
): Promise<Answer | null> {
  try {
    const answer = await toolServer.call(tool, given, requestKey)
    if (answer.isError) return null
    const reply = schema.parse(answerOf(answer))
    return reply.message === undefined ? reply : { ...reply, message: plainText(reply.message, 2000) }
  } catch {
    return null
  }
}
