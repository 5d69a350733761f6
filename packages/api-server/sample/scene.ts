import { randomUUID } from 'node:crypto'
import type { Services } from '../context.ts'
import type { Entry, SampleAgent } from './sample-agent.ts'
import type { SampleClock } from './sample-clock.ts'
import type { Founder } from './sample-founder.ts'

export interface Scene {
  services: Services
  accountId: string
  founder: Founder
  agent: SampleAgent
  clock: SampleClock
}
export type WorkspaceScene = Scene & { workspaceSlug: string }

export const HOUR = 60
export const DAY = 24 * HOUR

export const says = (content: string): Entry => ({ kind: 'message', id: randomUUID(), content })

export const used = (
  toolName: string,
  title: string,
  args: Record<string, unknown>,
  result: unknown,
  isError = false,
): Entry => ({
  kind: 'event',
  id: randomUUID(),
  type: 'tool_call',
  toolName,
  title,
  metadata: { args, result, isError },
})

export const noted = (type: 'thinking' | 'agent_note' | 'agent_spawn' | 'error', title: string): Entry => ({
  kind: 'event',
  id: randomUUID(),
  type,
  title,
})
