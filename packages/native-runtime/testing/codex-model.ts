// The Responses protocol, as Codex speaks it.
import type { IncomingHttpHeaders, ServerResponse } from 'node:http'
import { eventStream, type Heard, type Refused, type Spoken } from './script.ts'

interface Item {
  type: string
  role?: string
  content?: { text?: string }[]
  output?: string | { text?: string }[]
}

const textOf = (content: Item['output'] = []) =>
  typeof content === 'string' ? content : content.map(part => part.text ?? '').join('\n')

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
    // Codex describes its surroundings in the founder's name.
    said: messages('user').filter(text => !text.startsWith('<')),
    results: input.filter(item => item.type.endsWith('call_output')).map(item => textOf(item.output)),
    headers,
    body,
  }
}

function toolCall(step: Exclude<Spoken, { say: unknown }>) {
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
    return { type: 'custom_tool_call', name: 'apply_patch', input: patch }
  }
  if ('host' in step) return call(step.host, step.input ?? {}, 'mcp__quorvane')
  if ('ask' in step) {
    const questions = step.ask.map((question, index) => ({ id: `question_${index}`, ...question }))
    return call('request_user_input', { questions })
  }
  return call(step.tool, step.input)
}

export function answerCodex(response: ServerResponse, { compacts }: Heard, step: Spoken, count: number) {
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

export function refuseCodex(response: ServerResponse, step: Refused) {
  const [status, error] =
    'refuse' in step
      ? [step.refuse, { type: 'refused', message: step.message ?? 'Refused.' }]
      : [
          429,
          {
            type: 'usage_limit_reached',
            message: 'The usage limit has been reached',
            plan_type: 'pro',
            resets_at: Math.floor(step.limitUntil.getTime() / 1000),
          },
        ]
  response.writeHead(status, { 'content-type': 'application/json' })
  response.end(JSON.stringify({ error }))
}
