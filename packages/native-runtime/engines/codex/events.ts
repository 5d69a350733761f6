// Codex's notifications in the one vocabulary.
import { bounded } from '../bounded.ts'
import type { AgentEvent, TokenUsage } from '../engine.ts'
import { serverName } from '../engine-run.ts'
import { growingTexts } from '../growing-texts.ts'
import type { Notifications, RateLimits, Tell, ThreadItem } from './protocol.ts'

type Emit = (event: AgentEvent) => void
type Item<Type extends ThreadItem['type']> = Extract<ThreadItem, { type: Type }>

export function codexEvents(emit: Emit, lead: () => string | undefined) {
  const texts = growingTexts(emit)
  const tokens: TokenUsage = { input: 0, cached: 0, output: 0 }
  const agentOf = (threadId: string) => (threadId === lead() ? null : threadId)

  function started(item: ThreadItem, agent: string | null) {
    const call = describeCall(item)
    if (!call) return
    texts.flush()
    emit({ kind: 'tool-call', id: item.id, agent, tool: call.tool, input: bounded(call.input) })
  }

  function completed(item: ThreadItem, agent: string | null) {
    switch (item.type) {
      case 'agentMessage':
        // It would only repeat the questions, which are put into the conversation as they are asked.
        return item.questions ? undefined : texts.finish('text', item.id, agent, item.text)
      case 'reasoning':
        return texts.finish('thinking', item.id, agent, item.summary.join('\n\n'))
      case 'userMessage':
        texts.flush()
        return item.clientId ? emit({ kind: 'taken', id: item.clientId }) : undefined
      case 'contextCompaction':
        return emit({ kind: 'compacted' })
      case 'subAgentActivity':
        return helper(item, agent)
      default: {
        const answer = describeAnswer(item)
        if (answer) emit({ kind: 'tool-result', id: item.id, ...answer, output: bounded(answer.output) })
      }
    }
  }

  function helper({ kind, agentThreadId, agentPath }: Item<'subAgentActivity'>, spawnedBy: string | null) {
    if (kind === 'interacted') return
    const name = agentPath.split('/').at(-1)?.replaceAll('_', ' ') || 'Helper'
    emit({ kind: 'sub-agent', id: agentThreadId, name, spawnedBy, running: kind === 'started' })
  }

  function usage({ threadId, tokenUsage }: Notifications['thread/tokenUsage/updated']) {
    const { last, modelContextWindow } = tokenUsage
    tokens.input += last.inputTokens - last.cachedInputTokens
    tokens.cached += last.cachedInputTokens
    tokens.output += last.outputTokens
    if (agentOf(threadId)) return
    const context = modelContextWindow ? { used: last.totalTokens, window: modelContextWindow } : null
    emit({ kind: 'usage', tokens: { ...tokens }, context })
  }

  return (told: Tell<Notifications>) => {
    switch (told.method) {
      case 'item/started':
        return started(told.params.item, agentOf(told.params.threadId))
      case 'item/completed':
        return completed(told.params.item, agentOf(told.params.threadId))
      case 'item/agentMessage/delta': {
        const { itemId, threadId, delta } = told.params
        return texts.grow('text', itemId, agentOf(threadId), delta)
      }
      case 'item/reasoning/summaryTextDelta': {
        const { itemId, threadId, delta } = told.params
        return texts.grow('thinking', itemId, agentOf(threadId), delta)
      }
      case 'thread/tokenUsage/updated':
        return usage(told.params)
      case 'account/rateLimits/updated':
        return planLimits(emit, told.params.rateLimits)
      case 'turn/completed':
        return texts.flush()
    }
  }
}

function describeCall(item: ThreadItem): { tool: string; input: unknown } | undefined {
  switch (item.type) {
    case 'commandExecution':
      return { tool: 'codex/shell', input: { command: item.command } }
    case 'fileChange': {
      const changes = item.changes.map(({ path, kind }) => ({ path, kind: kind.type }))
      return { tool: 'codex/apply_patch', input: { changes } }
    }
    case 'mcpToolCall': {
      const maker = item.server === serverName ? 'quorvane' : `codex/${item.server}`
      return { tool: `${maker}/${item.tool}`, input: item.arguments }
    }
    case 'webSearch':
      return { tool: 'codex/web_search', input: { query: item.query } }
  }
}

function describeAnswer(item: ThreadItem): { output: unknown; isError: boolean } | undefined {
  switch (item.type) {
    case 'commandExecution': {
      const { aggregatedOutput, exitCode, status } = item
      return { output: { exitCode, output: aggregatedOutput ?? '' }, isError: status !== 'completed' }
    }
    case 'fileChange':
      return { output: item.changes.map(({ diff }) => diff).join('\n'), isError: item.status !== 'completed' }
    case 'mcpToolCall':
      return {
        output: item.error?.message ?? item.result?.content ?? null,
        isError: item.status === 'failed',
      }
    case 'webSearch':
      return { output: null, isError: false }
  }
}

const DAY_MINUTES = 24 * 60

function planLimits(emit: Emit, { primary, secondary }: RateLimits) {
  const windows = [primary, secondary].flatMap(window => {
    if (!window) return []
    const { usedPercent, windowDurationMins, resetsAt } = window
    return {
      label: (windowDurationMins ?? 0) > DAY_MINUTES ? 'weekly' : 'current',
      usedPercent,
      resetsAt: resetsAt ? new Date(resetsAt * 1000).toISOString() : null,
    }
  })
  if (windows.length > 0) emit({ kind: 'plan-limits', windows })
}
