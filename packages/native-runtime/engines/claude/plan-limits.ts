// What the founder's plan still allows, as far as Claude Code tells: one window with each answer of its service, all of
// them when asked.
import type { Query, SDKRateLimitInfo } from '@anthropic-ai/claude-agent-sdk'
import type { AgentEvent } from '../engine.ts'

type Window = Extract<AgentEvent, { kind: 'plan-limits' }>['windows'][number]

const LABELS: Record<string, string> = { five_hour: 'current', seven_day: 'weekly' }

export function claudePlanLimits(emit: (event: AgentEvent) => void) {
  const windows = new Map<string, Window>()

  function tell(name: string, usedPercent: number, resetsAt: string | null) {
    const label = LABELS[name] ?? name.replace(/^seven_day_/, 'weekly ').replaceAll('_', ' ')
    windows.set(name, { label, usedPercent: Math.round(usedPercent), resetsAt })
    emit({ kind: 'plan-limits', windows: [...windows.values()] })
  }

  return {
    hear({ rateLimitType = 'five_hour', utilization, resetsAt }: SDKRateLimitInfo) {
      if (utilization === undefined) return
      tell(rateLimitType, utilization * 100, resetsAt ? new Date(resetsAt * 1000).toISOString() : null)
    },
    /** The library may drop this call; then the windows come one by one. */
    async ask(session: Query) {
      const usage = await session
        .usage_EXPERIMENTAL_MAY_CHANGE_DO_NOT_RELY_ON_THIS_API_YET?.({ skipBehaviors: true })
        .catch(() => undefined)
      for (const name of ['five_hour', 'seven_day'] as const) {
        const window = usage?.rate_limits?.[name]
        if (typeof window?.utilization === 'number') tell(name, window.utilization, window.resets_at)
      }
    },
  }
}
