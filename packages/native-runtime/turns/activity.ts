// What each agent of a turn is doing, in a few lines that a founder can follow at a glance.
import type { AgentLine, BuildAgent } from '@quorvane/api-server'
import type { AgentEvent } from '../engines/engine.ts'
import { callWords } from './tool-words.ts'

const LINES = 40
const AGENTS = 50
const LEAD = 'lead'

export function createActivity(leadName: string, now = () => new Date()) {
  const agents = new Map<string, BuildAgent>([
    [LEAD, { id: LEAD, name: leadName, role: 'lead', running: true, steps: 0, lines: [] }],
  ])
  /** Which line a growing text or an open call has. */
  const open = new Map<string, { agent: string; line: AgentLine }>()

  const nameOf = (id: string | null) => agents.get(id ?? LEAD)?.name

  function write(id: string | null, kind: AgentLine['kind'], text: string): AgentLine {
    const agent = agents.get(id ?? LEAD) ?? agents.get(LEAD)!
    const line = { at: now().toISOString(), kind, text: text.slice(0, 300) }
    agent.lines = [...agent.lines, line].slice(-LINES)
    return line
  }

  /** True when something changed that a screen shows. */
  function follow(event: AgentEvent): boolean {
    switch (event.kind) {
      case 'text': {
        const said = event.text.trim().split('\n')[0]!
        if (!said) return false
        const known = open.get(event.id)
        if (known?.line.text === said.slice(0, 300)) return false
        if (known) known.line.text = said.slice(0, 300)
        else open.set(event.id, { agent: event.agent ?? LEAD, line: write(event.agent, 'say', said) })
        return true
      }
      case 'tool-call': {
        const agent = agents.get(event.agent ?? LEAD)
        if (agent) agent.steps++
        forgetTexts(event.agent ?? LEAD)
        const { kind, text } = callWords(event.tool, event.input)
        open.set(event.id, { agent: event.agent ?? LEAD, line: write(event.agent, kind, text) })
        return true
      }
      case 'tool-result': {
        const call = open.get(event.id)
        open.delete(event.id)
        if (call && event.isError) call.line.kind = 'fail'
        return !!call && event.isError
      }
      case 'sub-agent': {
        const known = agents.get(event.id)
        if (known?.running === event.running) return false
        if (!known) {
          const spawnedBy = nameOf(event.spawnedBy)
          agents.set(event.id, {
            id: event.id,
            name: event.name,
            role: 'subagent',
            ...(spawnedBy && { spawnedBy }),
            running: event.running,
            steps: 0,
            lines: [],
          })
          const oldest = [...agents.values()].find(({ role, running }) => role === 'subagent' && !running)
          if (agents.size >= AGENTS && oldest) agents.delete(oldest.id)
          write(event.spawnedBy, 'spawn', event.name)
          return true
        }
        known.running = event.running
        if (!event.running) {
          forgetTexts(event.id)
          write(event.id, 'done', 'Done')
        }
        return true
      }
      default:
        return false
    }
  }

  function forgetTexts(agent: string) {
    for (const [id, { agent: owner, line }] of open)
      if (owner === agent && line.kind === 'say') open.delete(id)
  }

  return {
    follow,
    nameOf,
    end(failure: string | null) {
      write(null, failure ? 'fail' : 'done', failure ?? 'Done')
      for (const agent of agents.values()) agent.running = false
    },
    agents: () => [...agents.values()].slice(0, AGENTS),
  }
}

export type Activity = ReturnType<typeof createActivity>
