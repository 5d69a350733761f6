import type { CompanyMcpConnection } from '@quorvane/api-server'
import { counted } from '../../../lib/counted.ts'

const MOST_NAMED = 3

/** A tool with one wrong metric or conversation still reads the others: then only those are named. */
export function faultsSummary(faults: CompanyMcpConnection['lastCheck']['faults']): string {
  const tools = new Set(faults.flatMap(one => (one.metric || one.conversation ? [] : one.tool))).size
  const conversations = new Set(faults.flatMap(({ conversation }) => conversation ?? [])).size
  const metrics = [...new Set(faults.flatMap(({ metric }) => metric ?? []))]
  const named = metrics.length > MOST_NAMED ? counted(metrics.length, 'metric') : metrics.join(', ')
  return [
    tools && `${counted(tools, 'tool')} with an unusable contract`,
    conversations && `${counted(conversations, 'conversation')} that can’t be read`,
    named && `Problem with ${metrics.length === 1 ? 'a metric' : 'metrics'}: ${named}`,
  ]
    .filter(Boolean)
    .join(' · ')
}
