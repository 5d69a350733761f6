// Claude Code's messages in the one vocabulary.
import type { SDKAssistantMessage, SDKMessage, SDKResultMessage } from '@anthropic-ai/claude-agent-sdk'
import { bounded } from '../bounded.ts'
import type { AgentEvent } from '../engine.ts'
import { serverName } from '../engine-run.ts'
import { growingTexts } from '../growing-texts.ts'

type Message<Type extends SDKMessage['type']> = Extract<SDKMessage, { type: Type }>

const HOST_TOOL = `mcp__${serverName}__`

/** Records and screens know the agent's helpers by their older name. */
function toolName(name: string) {
  if (name.startsWith(HOST_TOOL)) return `quorvane/${name.slice(HOST_TOOL.length)}`
  return `claude/${name === 'Agent' ? 'Task' : name}`
}

export function claudeEvents(emit: (event: AgentEvent) => void) {
  const texts = growingTexts(emit)
  /** Texts of the lead's current message that have begun, in order. */
  let begun: { id: string; kind: 'text' | 'thinking' }[] = []
  let streaming = ''
  let blocks = 0
  const helpers = new Map<string, { call: string; name: string; spawnedBy: string | null }>()
  let session: string | undefined
  let context = 0

  function stream({ event, parent_tool_use_id }: Message<'stream_event'>) {
    if (parent_tool_use_id) return
    if (event.type === 'message_start') {
      streaming = event.message.id
      begun = []
    } else if (event.type === 'content_block_start') {
      const { type } = event.content_block
      if (type === 'text' || type === 'thinking')
        begun.push({ id: `${streaming}/${event.index}`, kind: type })
    } else if (event.type === 'content_block_delta') {
      const id = `${streaming}/${event.index}`
      if (event.delta.type === 'text_delta') texts.grow('text', id, null, event.delta.text)
      if (event.delta.type === 'thinking_delta') texts.grow('thinking', id, null, event.delta.thinking)
    }
  }

  function assistant({ message, parent_tool_use_id: agent, error }: SDKAssistantMessage) {
    // What the tool says in the agent's place when its service refused; the turn's end tells it.
    if (error) return
    if (!agent) context = contextOf(message.usage)
    for (const block of message.content) {
      if (block.type === 'text' || block.type === 'thinking') {
        const text = block.type === 'text' ? block.text : block.thinking
        const known = agent ? -1 : begun.findIndex(({ kind }) => kind === block.type)
        const [streamed] = known < 0 ? [] : begun.splice(known, 1)
        texts.finish(block.type, streamed?.id ?? `${message.id}+${blocks++}`, agent, text)
      } else if (block.type === 'tool_use') {
        texts.flush()
        const { id, name, input } = block
        emit({ kind: 'tool-call', id, agent, tool: toolName(name), input: bounded(input) })
      }
    }
  }

  function user(told: Message<'user'>) {
    const { message } = told
    if ('isReplay' in told && told.uuid) {
      texts.flush()
      return emit({ kind: 'taken', id: told.uuid })
    }
    if (typeof message.content === 'string') return
    for (const block of message.content) {
      if (block.type !== 'tool_result') continue
      const { tool_use_id: id, content, is_error } = block
      emit({ kind: 'tool-result', id, output: bounded(content ?? null), isError: is_error === true })
    }
  }

  function system(message: Message<'system'>) {
    if (message.subtype === 'init' && !session) {
      session = message.session_id
      emit({ kind: 'session', session, model: message.model })
    } else if (message.subtype === 'compact_boundary') emit({ kind: 'compacted' })
    else if (message.subtype === 'task_started' && message.task_type === 'local_agent') {
      const { task_id, tool_use_id, parent_task_id = '', description, subagent_type } = message
      const helper = {
        call: tool_use_id ?? task_id,
        name: description || subagent_type || 'Helper',
        spawnedBy: helpers.get(parent_task_id)?.call ?? null,
      }
      helpers.set(task_id, helper)
      tellHelper(helper, true)
    } else if (message.subtype === 'task_notification') {
      const helper = helpers.get(message.task_id)
      if (helper) tellHelper(helper, false)
    }
  }

  function tellHelper(
    { call, name, spawnedBy }: { call: string; name: string; spawnedBy: string | null },
    running: boolean,
  ) {
    emit({ kind: 'sub-agent', id: call, name, spawnedBy, running })
  }

  function result(message: SDKResultMessage) {
    texts.flush()
    const models = Object.entries(message.modelUsage ?? {})
    if (models.length === 0) return
    const sum = (count: (usage: (typeof models)[number][1]) => number) =>
      models.reduce((total, [, usage]) => total + count(usage), 0)
    const window = Math.max(...models.map(([, { contextWindow }]) => contextWindow))
    emit({
      kind: 'usage',
      tokens: {
        input: sum(usage => usage.inputTokens + usage.cacheCreationInputTokens),
        cached: sum(usage => usage.cacheReadInputTokens),
        output: sum(usage => usage.outputTokens),
      },
      context: context > 0 && window > 0 ? { used: context, window } : null,
    })
  }

  return (message: SDKMessage) => {
    switch (message.type) {
      case 'stream_event':
        return stream(message)
      case 'assistant':
        return assistant(message)
      case 'user':
        return user(message)
      case 'system':
        return system(message)
      case 'result':
        return result(message)
    }
  }
}

type Usage = SDKAssistantMessage['message']['usage']

const contextOf = (usage: Usage) =>
  usage.input_tokens + (usage.cache_read_input_tokens ?? 0) + (usage.cache_creation_input_tokens ?? 0)
