import type { AuthorEngine } from '../runtime.ts'
import type { ProcessEnd } from './agent-process.ts'
import type { Reading } from './reading.ts'

const UNKNOWN_OPTION = /unknown option|unexpected argument|unrecognized subcommand/i

const toolName = (engine: AuthorEngine) => (engine === 'codex' ? 'Codex' : 'Claude Code')

export const isOutdated = (end: ProcessEnd): boolean =>
  end.kind === 'ended' && end.code !== 0 && UNKNOWN_OPTION.test(end.complaint)

/** Why a run that has ended counts as failed; nothing for a good one. */
export function failureOf(
  reading: Reading,
  end: ProcessEnd,
  wanted: { engine: AuthorEngine; cliModel: string; resumed: string | undefined; hasQuestions: boolean },
): string | undefined {
  if (reading.fatal) return reading.fatal
  if (end.kind === 'not-started') return 'Native Studio author process could not be started.'
  if (isOutdated(end)) {
    const tool = toolName(wanted.engine)
    return `The installed ${tool} is too old for the design studio. Update ${tool}, then try again.`
  }
  if (end.code !== 0) return `Native Studio author exited with code ${end.code ?? 'unknown'}.`
  if (wanted.resumed && reading.sessionId !== wanted.resumed)
    return 'Native Studio author could not resume the requested provider session.'
  if ([...reading.models].some(model => model !== wanted.cliModel))
    return 'Native Studio author reported a model different from the requested model.'
  if (!reading.isCompleted) return 'Native Studio author did not report a completed turn.'
  if (!reading.reply.trim() && !wanted.hasQuestions)
    return 'Native Studio author completed without a response.'
  return undefined
}
