// One turn of Claude Code, through its own library with the founder's installed tool.
import { setImmediate } from 'node:timers/promises'
import { query } from '@anthropic-ai/claude-agent-sdk'
import type { AgentEnd } from '../engine.ts'
import type { RunEngine } from '../engine-run.ts'
import { founderWords } from './conversation.ts'
import { claudeEnding } from './ending.ts'
import { claudeEvents } from './events.ts'
import { claudeOptions } from './options.ts'
import { askingPermission } from './permissions.ts'
import { claudePlanLimits } from './plan-limits.ts'

export const runClaude: RunEngine = (turn, { emit, ask }) => {
  const words = founderWords(turn.message)
  let complaint = ''
  const session = query({
    prompt: words.listen(),
    options: {
      ...claudeOptions(turn),
      ...askingPermission(ask, turn.folder),
      spawnClaudeCodeProcess({ command, args, cwd, env, signal }) {
        const child = turn.processes.start(command, args, { cwd, env, signal })
        child.stderr.on('data', data => {
          complaint = `${complaint}${data}`.slice(-2000)
        })
        return child
      },
    },
  })
  const translate = claudeEvents(emit)
  const limits = claudePlanLimits(emit)
  const ending = claudeEnding(turn.engine)

  async function listen(): Promise<AgentEnd> {
    try {
      for await (const message of session) {
        ending.hear(message)
        translate(message)
        if (message.type === 'rate_limit_event') limits.hear(message.rate_limit_info)
        else if (message.type === 'system' && message.subtype === 'init') void limits.ask(session)
        // Words that came just before are still heard: the tool ends only when it has answered them.
        if (message.type === 'result') words.close()
      }
    } catch (error) {
      // The library also throws what the last message told.
      complaint ||= error instanceof Error ? error.message : ''
    } finally {
      words.close()
    }
    return ending.end(complaint)
  }

  return {
    ended: listen(),
    steer: async message => words.say(message),
    async interrupt() {
      words.close()
      // Words that wait would start it again, so the last ones go first and are taken back with the others.
      await setImmediate()
      const interrupt: (how: { cancelQueued: true }) => Promise<unknown> = session.interrupt.bind(session)
      await interrupt({ cancelQueued: true })
    },
  }
}
