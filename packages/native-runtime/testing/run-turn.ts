import type { PromptAnswer } from '@quorvane/api-server'
import { afterEach, beforeEach, vi } from 'vitest'
import type {
  AgentEnd,
  AgentEvent,
  AgentPrompt,
  AgentTurn,
  EngineName,
  RunningTurn,
} from '../engines/engine.ts'
import { startTurn } from '../engines/start-turn.ts'
import { startTestAgents, type TestAgents } from './test-agents.ts'

export const MODELS: Record<EngineName, string> = {
  claude: 'claude-opus-5-5',
  codex: 'gpt-6.2-sol',
  deepseek: 'deepseek-flash',
}

export interface Played {
  turn: RunningTurn
  events: AgentEvent[]
  prompts: AgentPrompt[]
  ended: Promise<AgentEnd>
}

interface Play extends Partial<Omit<AgentTurn, 'message'>> {
  say: string
  message?: Partial<AgentTurn['message']>
  answer?: (prompt: AgentPrompt, turn: RunningTurn) => PromptAnswer | Promise<PromptAnswer>
  onEvent?: (event: AgentEvent, turn: RunningTurn) => void
}

/** Starts a turn as a founder on this machine would. */
export function playTurn(agents: TestAgents, engine: EngineName, play: Play): Played {
  vi.stubEnv('PATH', agents.searchPath)
  vi.stubEnv('HOME', agents.home)
  const { say, message, answer = () => ({ decision: 'deny' }), onEvent, ...rest } = play
  const events: AgentEvent[] = []
  const prompts: AgentPrompt[] = []
  const turn = startTurn(
    {
      engine,
      model: MODELS[engine],
      effort: null,
      folder: agents.folder,
      mayEdit: false,
      instructions: 'You work for Ada’s boat yard.',
      message: { text: say, attachments: [], ...message },
      resume: null,
      tools: [],
      ...rest,
    },
    {
      onEvent(event) {
        events.push(event)
        onEvent?.(event, turn)
      },
      async ask(prompt) {
        prompts.push(prompt)
        return answer(prompt, turn)
      },
    },
  )
  return { turn, events, prompts, ended: turn.ended }
}

/** For each test of a file a place of its own with both tools. */
export function useTestAgents() {
  const place = {} as TestAgents
  beforeEach(async () => void Object.assign(place, await startTestAgents()))
  afterEach(async () => {
    vi.unstubAllEnvs()
    await place.close()
  })
  return place
}

export const eventsOf = <Kind extends AgentEvent['kind']>(events: AgentEvent[], kind: Kind) =>
  events.filter((event): event is Extract<AgentEvent, { kind: Kind }> => event.kind === kind)
