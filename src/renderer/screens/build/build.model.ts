import { type BuildDetail, hasEnded } from '../../data/builds.model.ts'

export const CONTINUE = 'Continue from where the last turn stopped.'

/** What the founder said last, for a turn that has to be tried again. */
export const lastWords = ({ transcript }: BuildDetail) =>
  transcript.findLast(entry => entry.who === 'FOUNDER' && entry.text?.trim())?.text?.trim() ?? CONTINUE

export function placeholderOf(session: BuildDetail): string {
  if (session.pendingPrompts.length > 0) return 'Answer the prompt above to continue'
  if (hasEnded(session)) return 'Send a message to reopen this conversation'
  if (session.runStatus === 'AwaitingInput') return 'Reply to continue…'
  return 'Steer this build, or type / for commands…'
}
