import { isRecord } from '@shared/studio/record.ts'
import { HOST_TOOL_PREFIX } from '../command/claude.ts'
import { nativeError } from './failure-text.ts'
import {
  type AgentJson,
  appendText,
  countOf,
  type NativeUsage,
  noteChangedPaths,
  noteModel,
  noteSession,
  noteTool,
  type ReadingContext,
  textOf,
} from './reading.ts'
import { traceToolArguments } from './trace.ts'

/** Stands in messages that the tool wrote itself, such as one about a lost connection. */
const NO_MODEL = '<synthetic>'

export function mapClaudeUsage(usage: unknown): NativeUsage {
  const counts = isRecord(usage) ? usage : {}
  return {
    cachedTokens: countOf(counts, 'cache_read_input_tokens', 'cacheReadInputTokens'),
    inputTokens: countOf(counts, 'input_tokens', 'inputTokens'),
    outputTokens: countOf(counts, 'output_tokens', 'outputTokens'),
    cacheCreationTokens: countOf(counts, 'cache_creation_input_tokens', 'cacheCreationInputTokens'),
  }
}

const blocksOf = (event: AgentJson): AgentJson[] => {
  const content = isRecord(event.message) ? event.message.content : undefined
  return Array.isArray(content) ? content.filter(isRecord) : []
}

export async function readClaudeEvent(event: AgentJson, context: ReadingContext): Promise<void> {
  switch (event.type) {
    case 'system':
      if (event.subtype === 'compact_boundary') context.onEvent({ type: 'context_compacted' })
      if (event.subtype !== 'init') return
      await noteSession(context, event.session_id)
      noteModel(context, event.model)
      return context.onEvent({ type: 'status', note: 'Native Claude session started' })
    case 'assistant':
      return readMessage(event, context)
    case 'user':
      return traceResults(event, context)
    case 'result':
      return readResult(event, context)
  }
}

async function readMessage(event: AgentJson, context: ReadingContext): Promise<void> {
  const { reading } = context
  const message = isRecord(event.message) ? event.message : {}
  reading.timing.push({ at: Date.now(), kind: 'assistant', messageId: textOf(message.id) ?? null })
  // A sub-agent may run another model, and reports to the author, not to the founder.
  const isLead = event.parent_tool_use_id == null
  if (isLead && message.model !== NO_MODEL) noteModel(context, message.model)
  for (const block of blocksOf(event)) {
    if (block.type === 'text' && isLead) reading.reply = appendText(reading.reply, block.text)
    if (block.type === 'tool_use') await readToolUse(block, context)
  }
}

async function readToolUse(block: AgentJson, context: ReadingContext): Promise<void> {
  const reported = textOf(block.name) ?? 'tool'
  const name = reported.startsWith(HOST_TOOL_PREFIX) ? reported.slice(HOST_TOOL_PREFIX.length) : reported
  if (name === reported && name.startsWith('mcp__'))
    context.onEvent({ type: 'status', note: `Read connector: ${name}` })
  if ((name === 'Edit' || name === 'Write') && isRecord(block.input))
    noteChangedPaths(context, [block.input.file_path])
  noteTool(context, name)
  await context.trace.write('native_tool', {
    provider: 'claude',
    name: reported,
    args: traceToolArguments(name, block.input),
    toolUseId: block.id ?? null,
  })
}

async function traceResults(event: AgentJson, { trace }: ReadingContext): Promise<void> {
  const notes = Array.isArray(event.tool_result_meta) ? event.tool_result_meta.filter(isRecord) : []
  const denied = new Set(
    notes
      .filter(({ permission_decision: made }) => isRecord(made) && made.decision === 'reject')
      .map(({ id }) => id),
  )
  for (const block of blocksOf(event)) {
    if (block.type !== 'tool_result') continue
    const isError = block.is_error === true
    const permissionDenied = denied.has(block.tool_use_id)
    await trace.write('native_tool_result', {
      provider: 'claude',
      toolUseId: block.tool_use_id ?? null,
      name: block.name ?? null,
      isError,
      ...((isError || permissionDenied) && {
        error: block.content ?? block.error ?? 'Native Claude tool permission denied or failed.',
        permissionDenied,
      }),
    })
  }
}

async function readResult(event: AgentJson, { reading, trace }: ReadingContext): Promise<void> {
  reading.usage = mapClaudeUsage(event.usage)
  if (event.subtype === 'success' && event.is_error !== true) {
    reading.isCompleted = true
    reading.reply = appendText(reading.reply, event.result)
    return
  }
  const errors = Array.isArray(event.errors) ? event.errors.map(String).join(' ') : event.errors
  await trace.write('native_result_error', {
    provider: 'claude',
    subtype: event.subtype ?? null,
    errors: event.errors ?? null,
    permissionDenials: event.permission_denials ?? null,
  })
  // A used-up plan or a missing sign-in stands only in the result's text.
  const reason = errors || event.result
  reading.fatal ??= nativeError(reason, `Native Claude ended with ${textOf(event.subtype) ?? 'an error'}`)
}
