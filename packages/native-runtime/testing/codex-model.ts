// The Responses protocol, as Codex speaks it.
import type { IncomingHttpHeaders, ServerResponse } from 'node:http'
import { eventStream, type Heard, type Refused, type Spoken } from './script.ts'

interface Item {
  type: string
  role?: string
  content?: { text?: string; encrypted_content?: string }[] | null
  output?: string | { text?: string }[]
}

const textOf = (content: Item['output'] | null) =>
  typeof content === 'string' ? content : (content ?? []).map(part => part.text ?? '').join('\n')

export function hearCodex(headers: IncomingHttpHeaders, body: string): Heard {
  const { model, instructions, input } = JSON.parse(body) as {
    model: string
    instructions?: string
    input: Item[]
  }
  const messages = (role: string) =>
    input.filter(item => item.role === role).map(item => textOf(item.content))
  return {
    tool: 'codex',
    compacts: input.at(-1)?.type === 'compaction_trigger',
    model,
    instructions: [instructions, ...messages('developer')].join('\n'),
    said: input.flatMap(sayingOf),
    results: input.filter(item => item.type.endsWith('call_output')).map(item => textOf(item.output)),
    headers,
    body,
  }
}

/** Founders speak as users, agents to each other in their own kind of message. */
function sayingOf({ type, role, content }: Item) {
  if (type === 'agent_message') return (content ?? []).flatMap(part => part.encrypted_content ?? [])
  const text = textOf(content)
  // Codex describes its surroundings in the founder's name.
  return role === 'user' && !text.startsWith('<') ? [text] : []
}

function toolCall(step: Exclude<Spoken, { say: unknown }>) {
  const custom = (name: string, input: string) => ({ type: 'custom_tool_call', name, input })
  const call = (name: string, input: object, namespace?: string) => ({
    type: 'function_call',
    name,
    ...(namespace && { namespace }),
    arguments: JSON.stringify(input),
  })
  if ('run' in step) {
    const escalated = { sandbox_permissions: 'require_escalated', justification: `Run ${step.run}?` }
    return call('exec_command', { cmd: step.run, ...(step.escalated && escalated) })
  }
  if ('write' in step) {
    const lines = step.content.replace(/\n$/, '').split('\n')
    const added = lines.map(line => `+${line}`).join('\n')
    const patch = `*** Begin Patch\n*** Add File: ${step.write}\n${added}\n*** End Patch`
    return custom('apply_patch', patch)
  }
  if ('host' in step) return call(step.host, step.input ?? {}, 'mcp__quorvane')
  if ('ask' in step) {
    const questions = step.ask.map((question, index) => ({ id: `question_${index}`, ...question }))
    return call('request_user_input', { questions })
  }
  const [name = '', namespace] = step.tool.split('.').reverse()
  return typeof step.input === 'string' ? custom(name, step.input) : call(name, step.input, namespace)
}

/** How much of the founder's plan is used. */
const planHeaders = (percent: number, resets: Date) => ({
  'x-codex-primary-used-percent': `${percent}`,
  'x-codex-primary-window-minutes': '300',
  'x-codex-primary-reset-at': `${Math.floor(resets.getTime() / 1000)}`,
  'x-codex-secondary-used-percent': '10',
  'x-codex-secondary-window-minutes': '10080',
  'x-codex-secondary-reset-at': '1900500000',
})

export function answerCodex(response: ServerResponse, { compacts }: Heard, step: Spoken, count: number) {
  for (const [name, value] of Object.entries(planHeaders(42, new Date(1.9e12))))
    response.setHeader(name, value)
  const send = eventStream(response)
  let output_index = 0
  const done = (item: object) => send('response.output_item.done', { output_index: output_index++, item })
  send('response.created', { response: { id: `resp_${count}` } })
  if (compacts) done({ type: 'compaction', id: `cmp_${count}`, encrypted_content: 'sealed' })
  else if ('say' in step) {
    if (step.thinking) {
      const item = { type: 'reasoning', id: `rs_${count}` }
      send('response.output_item.added', { output_index, item: { ...item, summary: [] } })
      send('response.reasoning_summary_part.added', { item_id: item.id, summary_index: 0 })
      send('response.reasoning_summary_text.delta', {
        item_id: item.id,
        summary_index: 0,
        delta: step.thinking,
      })
      done({ ...item, summary: [{ type: 'summary_text', text: step.thinking }] })
    }
    const item = { type: 'message', role: 'assistant', id: `msg_${count}` }
    const pieces = [step.say].flat()
    send('response.output_item.added', { output_index, item: { ...item, content: [] } })
    for (const delta of pieces) {
      send('response.output_text.delta', { item_id: item.id, output_index, content_index: 0, delta })
    }
    done({ ...item, content: [{ type: 'output_text', text: pieces.join('') }] })
  } else done({ call_id: `call_${count}`, ...toolCall(step) })
  const usage = {
    input_tokens: 100,
    input_tokens_details: { cached_tokens: 40 },
    output_tokens: 20,
    output_tokens_details: { reasoning_tokens: 0 },
    total_tokens: 120,
  }
  send('response.completed', { response: { id: `resp_${count}`, usage } })
  response.end()
}

const CODES: Record<number, string> = { 404: 'model_not_found' }

export function refuseCodex(response: ServerResponse, step: Refused) {
  const [status, error] =
    'refuse' in step
      ? [
          step.refuse,
          { code: CODES[step.refuse], type: 'invalid_request_error', message: step.message ?? 'Refused.' },
        ]
      : [
          429,
          {
            type: 'usage_limit_reached',
            message: 'The usage limit has been reached',
            plan_type: 'pro',
            resets_at: Math.floor(step.limitUntil.getTime() / 1000),
          },
        ]
  const used = 'limitUntil' in step ? planHeaders(100, step.limitUntil) : {}
  response.writeHead(status, { 'content-type': 'application/json', ...used })
  response.end(JSON.stringify({ error }))
}
