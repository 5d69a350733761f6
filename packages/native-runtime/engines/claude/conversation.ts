import type { UUID } from 'node:crypto'
import type { SDKUserMessage } from '@anthropic-ai/claude-agent-sdk'
import { asBase64, isPicture, textWithFiles } from '../attachments.ts'
import type { AgentMessage } from '../engine.ts'

type Content = Exclude<Extract<SDKUserMessage['message'], { role: 'user' }>['content'], string>

async function userMessage(message: AgentMessage): Promise<SDKUserMessage> {
  const content: Content = []
  for (const file of message.attachments) {
    if (!(await isPicture(file))) continue
    const data = await asBase64(file)
    content.push({
      type: 'image',
      source: { type: 'base64', media_type: file.mediaType as 'image/png', data },
    })
  }
  content.push({ type: 'text', text: textWithFiles(message) })
  return {
    type: 'user',
    message: { role: 'user', content: message.isCommand ? message.text : content },
    parent_tool_use_id: null,
    ...(message.id && { uuid: message.id as UUID }),
    // Text from anywhere may hold "@file" or begin with "/": only a chosen command does anything by itself.
    ...(!message.isCommand && { client_composed: true as const }),
  }
}

/** What the founder says, as the tool listens to it: while it works, until it is closed. */
export function founderWords(first: AgentMessage) {
  const waiting = [first]
  let open = true
  let wake = () => {}

  async function* listen() {
    for (;;) {
      for (let next = waiting.shift(); next; next = waiting.shift()) yield await userMessage(next)
      if (!open) return
      await new Promise<void>(resolve => {
        wake = resolve
      })
    }
  }

  return {
    listen,
    say(message: AgentMessage) {
      if (open) waiting.push(message)
      wake()
      return open
    },
    close() {
      open = false
      wake()
    },
  }
}
