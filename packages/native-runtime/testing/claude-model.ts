// The Messages protocol, as Claude Code speaks it.
import type { IncomingHttpHeaders, ServerResponse } from 'node:http'
import { eventStream, type Heard, type Refused, type Spoken } from './script.ts'

interface Block {
  type: string
  text?: string
  content?: string | Block[]
}

const blocks = (content: string | Block[] = []): Block[] =>
  typeof content === 'string' ? [{ type: 'text', text: content }] : content
const textOf = (content?: string | Block[]) =>
  blocks(content)
    .map(block => block.text ?? '')
    .join('\n')

export function hearClaude(headers: IncomingHttpHeaders, body: string): Heard {
  const { model, system, messages } = JSON.parse(body) as {
    model: string
    system?: string | Block[]
    messages: { role: string; content: string | Block[] }[]
  }
  const fromUser = messages.filter(({ role }) => role === 'user').flatMap(({ content }) => blocks(content))
  const last = fromUser.at(-1)?.text ?? ''
  return {
    tool: 'claude',
    compacts: last.startsWith('CRITICAL: Respond with TEXT ONLY'),
    model,
    instructions: textOf(system),
    said: messages.flatMap(({ role, content }) => {
      if (role === 'system') return MEANWHILE.exec(textOf(content))?.[1] ?? []
      if (role !== 'user') return []
      return blocks(content).flatMap(({ type, text }) =>
        type === 'text' && text && !isReminder(text) ? text : [],
      )
    }),
    results: fromUser.filter(block => block.type === 'tool_result').map(block => textOf(block.content)),
    headers,
    body,
  }
}

/** How Claude Code hands on what was said while it worked. */
const MEANWHILE = /^The user sent a new message while you were working:\n([\s\S]*?)\n\nThis is how/

/** Claude Code speaks of its own matters in the founder’s name. */
const isReminder = (text: string) => text.startsWith('<system-reminder>')

function toolUse(step: Exclude<Spoken, { say: unknown }>) {
  if ('run' in step) return { name: 'Bash', input: { command: step.run, description: 'Run a command' } }
  if ('write' in step) return { name: 'Write', input: { file_path: step.write, content: step.content } }
  if ('host' in step) return { name: `mcp__quorvane__${step.host}`, input: step.input ?? {} }
  if ('ask' in step) {
    return {
      name: 'AskUserQuestion',
      input: { questions: step.ask.map(question => ({ ...question, multiSelect: false })) },
    }
  }
  return { name: step.tool, input: step.input }
}

export function answerClaude(response: ServerResponse, { model }: Heard, step: Spoken, count: number) {
  for (const [name, value] of Object.entries(PLAN)) response.setHeader(name, value)
  const send = eventStream(response)
  let index = 0
  const block = (start: object, deltas: object[]) => {
    send('content_block_start', { index, content_block: start })
    for (const delta of deltas) send('content_block_delta', { index, delta })
    send('content_block_stop', { index: index++ })
  }
  send('message_start', {
    message: {
      id: `msg_${count}`,
      type: 'message',
      role: 'assistant',
      model,
      content: [],
      stop_reason: null,
      usage: { input_tokens: 100, cache_read_input_tokens: 40, output_tokens: 1 },
    },
  })
  if ('say' in step) {
    if (step.thinking) {
      block({ type: 'thinking', thinking: '', signature: '' }, [
        { type: 'thinking_delta', thinking: step.thinking },
        { type: 'signature_delta', signature: 'signed' },
      ])
    }
    block(
      { type: 'text', text: '' },
      [step.say].flat().map(text => ({ type: 'text_delta', text })),
    )
  } else {
    const { name, input } = toolUse(step)
    block({ type: 'tool_use', id: `toolu_${count}`, name, input: {} }, [
      { type: 'input_json_delta', partial_json: JSON.stringify(input) },
    ])
  }
  const stop_reason = 'say' in step ? 'end_turn' : 'tool_use'
  send('message_delta', { delta: { stop_reason }, usage: { output_tokens: 20 } })
  send('message_stop', {})
  response.end()
}

/** How much of the founder's plan is used. */
const PLAN = {
  'anthropic-ratelimit-unified-status': 'allowed_warning',
  'anthropic-ratelimit-unified-representative-claim': 'five_hour',
  'anthropic-ratelimit-unified-reset': '1900000000',
  'anthropic-ratelimit-unified-5h-status': 'allowed_warning',
  'anthropic-ratelimit-unified-5h-utilization': '0.42',
  'anthropic-ratelimit-unified-5h-reset': '1900000000',
  'anthropic-ratelimit-unified-5h-surpassed-threshold': '0.4',
  'anthropic-ratelimit-unified-7d-utilization': '0.1',
  'anthropic-ratelimit-unified-7d-reset': '1900500000',
}

const KINDS: Record<number, string> = {
  400: 'invalid_request_error',
  401: 'authentication_error',
  403: 'permission_error',
  404: 'not_found_error',
  429: 'rate_limit_error',
  529: 'overloaded_error',
}

export function refuseClaude(response: ServerResponse, step: Refused) {
  const [status, message, headers] =
    'refuse' in step
      ? [step.refuse, step.message ?? 'Refused.', {}]
      : [429, 'This request would exceed your account’s rate limit.', limitHeaders(step.limitUntil)]
  response.writeHead(status, { 'content-type': 'application/json', 'x-should-retry': 'false', ...headers })
  response.end(JSON.stringify({ type: 'error', error: { type: KINDS[status] ?? 'api_error', message } }))
}

const limitHeaders = (until: Date) => ({
  'anthropic-ratelimit-unified-status': 'rejected',
  'anthropic-ratelimit-unified-reset': String(Math.floor(until.getTime() / 1000)),
  'anthropic-ratelimit-unified-representative-claim': 'five_hour',
})
