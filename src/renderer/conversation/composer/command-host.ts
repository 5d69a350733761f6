// The slash commands of a room whose agent runs in a tool of the founder's.
import type { EffortLevel, Engine } from '@quorvane/api-server'
import { useSessionCommands } from '../../data/session-commands.data.ts'
import { SESSION_MODELS } from '../../data/session-models.ts'
import { sessionLevels } from '../pickers/session-selection.ts'
import type { CommandHost } from './session-commands.ts'

interface Commanded {
  conversationId: string
  /** What stands in the composer: the list is read once it begins with a slash. */
  typed: string
  /** The conversation's agent, once it is read. */
  author: { engine: Engine; model?: string | null | undefined } | null | undefined
  setModel(model: string): Promise<unknown>
  setEffort(effort: EffortLevel | null): Promise<unknown>
}

export function useCommandHost({ conversationId, typed, author, setModel, setEffort }: Commanded) {
  const { commands, load, run, clear, compact } = useSessionCommands(conversationId, typed.startsWith('/'))
  const levels = author ? sessionLevels(author.engine, author.model) : []
  const host: CommandHost = {
    load,
    run: line => run(conversationId, line),
    clear: () => clear(conversationId),
    compact: () => compact(conversationId),
    setModel: async asked => setModel(author ? modelNamed(author.engine, asked) : asked),
    setEffort,
    effortLevels: levels,
  }
  return { commands, levels, host }
}

/** Models go by the names that pickers show, or a part of one, and by their ids, listed here or not. */
export function modelNamed(engine: Engine, asked: string): string {
  const wanted = asked.toLowerCase()
  const models = SESSION_MODELS[engine]
  const [only, ...others] = models.filter(({ label }) => label.toLowerCase().includes(wanted))
  const exact = models.find(({ id, label }) => [id, label.toLowerCase()].includes(wanted))
  if (exact || (only && !others.length)) return (exact ?? only!).id
  if (/^(claude|gpt|deepseek)-\S+$/.test(wanted)) return wanted
  throw new Error(`Model is one of: ${models.map(({ label }) => label).join(', ')}.`)
}
