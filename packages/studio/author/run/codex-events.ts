import { isRecord } from '@shared/studio/record.ts'
import { nativeError } from './failure-text.ts'
import {
  type AgentJson,
  appendText,
  countOf,
  type NativeUsage,
  noteChangedPaths,
  noteLostPaths,
  noteModel,
  noteSession,
  noteTool,
  type ReadingContext,
  textOf,
} from './reading.ts'

export function mapCodexUsage(usage: unknown): NativeUsage {
  const counts = isRecord(usage) ? usage : {}
  const cachedTokens = countOf(counts, 'cached_input_tokens', 'cachedInputTokens')
  return {
    cachedTokens,
    inputTokens: Math.max(0, countOf(counts, 'input_tokens', 'inputTokens') - cachedTokens),
    outputTokens: countOf(counts, 'output_tokens', 'outputTokens'),
    cacheCreationTokens: 0,
  }
}

export async function readCodexEvent(event: AgentJson, context: ReadingContext): Promise<void> {
  const { reading, onEvent } = context
  switch (event.type) {
    case 'thread.started':
      await noteSession(context, event.thread_id)
      noteModel(context, event.model)
      return onEvent({ type: 'status', note: 'Native Codex session started' })
    case 'turn.completed':
      reading.isCompleted = true
      reading.usage = mapCodexUsage(event.usage)
      return noteModel(context, event.model)
    case 'turn.failed':
    case 'error': {
      const message = isRecord(event.error) ? event.error.message : undefined
      reading.fatal ??= nativeError(message ?? event.message, 'Native Codex author failed')
      return
    }
    case 'item.completed':
      return isRecord(event.item) ? readItem(event.item, context) : undefined
  }
}

async function readItem(item: AgentJson, context: ReadingContext): Promise<void> {
  const { reading, trace, onEvent } = context
  switch (item.type) {
    case 'agent_message':
      reading.reply = appendText(reading.reply, item.text)
      reading.timing.push({ at: Date.now(), kind: 'assistant', messageId: null })
      return
    case 'command_execution':
      return trace.write('native_tool', {
        provider: 'codex',
        name: 'command_execution',
        command: item.command,
        exitCode: item.exit_code ?? null,
        status: item.status ?? null,
      })
    case 'mcp_tool_call': {
      const server = textOf(item.server) ?? 'mcp'
      const tool = textOf(item.tool) ?? 'tool'
      if (server !== 'quorvane') onEvent({ type: 'status', note: `Read connector: ${server} · ${tool}` })
      noteTool(context, tool)
      const hasFailed = item.status === 'failed' || item.error != null
      return trace.write('native_tool', {
        provider: 'codex',
        name: `${server}.${tool}`,
        args: item.arguments,
        status: item.status ?? null,
        ...(hasFailed && { error: item.error ?? item.result ?? item.output ?? null }),
      })
    }
    case 'web_search':
      reading.fatal ??= 'Native Studio author attempted web search, which is disabled.'
      return
    case 'file_change': {
      const changes = Array.isArray(item.changes) ? item.changes.filter(isRecord) : []
      const paths = changes.map(change => change.path)
      noteTool(context, 'file_change')
      return item.status === 'failed' ? noteLostPaths(context, paths) : noteChangedPaths(context, paths)
    }
  }
}
