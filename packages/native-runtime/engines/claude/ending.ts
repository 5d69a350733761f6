// How a turn of Claude Code ended, and when badly, what the founder can do.
import type { SDKAssistantMessage, SDKMessage } from '@anthropic-ai/claude-agent-sdk'
import type { AgentEnd, EngineName } from '../engine.ts'
import { failed, limitReached, otherFailure } from '../failure.ts'

type ServiceError = NonNullable<SDKAssistantMessage['error']>

const REASONS: { [error in ServiceError]?: Parameters<typeof failed>[1] } = {
  authentication_failed: 'signed-out',
  oauth_org_not_allowed: 'signed-out',
  verification_required: 'signed-out',
  model_not_found: 'model-unavailable',
}

/** Listens along and knows the ending when the last message has come. */
export function claudeEnding(engine: EngineName) {
  let error: ServiceError | undefined
  let resetsAt: Date | null = null
  let limited = false
  let last: Extract<SDKMessage, { type: 'result' }> | undefined

  return {
    hear(message: SDKMessage) {
      if (message.type === 'assistant' && !message.parent_tool_use_id) error = message.error
      else if (message.type === 'rate_limit_event') {
        const { status, resetsAt: reset } = message.rate_limit_info
        limited = status === 'rejected'
        if (limited) resetsAt = reset ? new Date(reset * 1000) : null
      } else if (message.type === 'result') last = message
    },
    /** `said` is what the tool wrote when it broke off. */
    end(said: string): AgentEnd {
      if (last && !last.is_error) return { kind: 'completed' }
      const words = last ? (last.subtype === 'success' ? last.result : last.errors.join('\n')) : said
      if (/No conversation found with session ID/i.test(words)) return failed(engine, 'session-gone')
      if (/unknown (option|argument)/i.test(said)) return failed(engine, 'outdated')
      if (limited) return limitReached(engine, resetsAt)
      const reason = error && REASONS[error]
      if (reason) return failed(engine, reason)
      if (CONNECTION.test(words)) return failed(engine, 'offline')
      return otherFailure(engine, words)
    },
  }
}

const CONNECTION =
  /ECONNREFUSED|ECONNRESET|ENOTFOUND|EAI_AGAIN|ETIMEDOUT|ENETUNREACH|Connection (refused|error|closed)|Unable to connect/i
