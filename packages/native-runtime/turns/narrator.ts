// Turns what an agent tool tells into entries of the conversation.
import type { ReportedEntry } from '@quorvane/api-server'
import type { AgentEvent } from '../engines/engine.ts'
import { callWords, captured } from './tool-words.ts'

interface Call {
  type: 'tool_call'
  title: string
  toolName: string
  args: unknown
}

/** The tools' own ids are only unique within a session. `nameOf` gives a helper its name. */
export function createNarrator(executionId: string, nameOf: (agent: string) => string | undefined) {
  const idOf = (id: string) => `${executionId}/${id}`.slice(0, 200)
  const open = new Map<string, Call>()

  const callEntry = (id: string, { args, ...call }: Call, result?: object): ReportedEntry => ({
    kind: 'event',
    id: idOf(id),
    ...call,
    metadata: { args, ...result },
  })

  return {
    idOf,
    entriesOf(event: AgentEvent): ReportedEntry[] {
      switch (event.kind) {
        case 'session':
          return [{ kind: 'session', session: event.session }]
        case 'text': {
          if (!event.text.trim()) return []
          const id = idOf(event.id)
          if (event.agent === null) return [{ kind: 'message', id, content: event.text }]
          const title = `**${nameOf(event.agent) ?? 'Helper'}:** ${event.text}`
          return [{ kind: 'event', id, type: 'agent_note', title }]
        }
        case 'thinking':
          return event.text.trim()
            ? [{ kind: 'event', id: idOf(event.id), type: 'thinking', title: event.text }]
            : []
        case 'tool-call': {
          const call: Call = {
            type: 'tool_call',
            title: callWords(event.tool, event.input).text,
            toolName: event.tool,
            args: event.input,
          }
          open.set(event.id, call)
          return [callEntry(event.id, call)]
        }
        case 'tool-result': {
          const call = open.get(event.id)
          open.delete(event.id)
          const { output, isError } = event
          return call ? [callEntry(event.id, call, { result: captured(output), isError })] : []
        }
        case 'sub-agent':
          return [{ kind: 'event', id: idOf(event.id), type: 'agent_spawn', title: event.name }]
        case 'usage':
          return [{ kind: 'tokens', tokens: event.tokens, context: event.context }]
        case 'plan-limits':
          return [{ kind: 'usage', windows: event.windows }]
        case 'taken':
          return []
        case 'compacted':
          return [
            {
              kind: 'event',
              id: idOf(`compacted-${Date.now()}`),
              type: 'agent_note',
              title: 'The agent shortened what it remembers of this conversation.',
            },
          ]
      }
    },
  }
}
