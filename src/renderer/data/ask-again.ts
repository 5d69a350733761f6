import { isUnanswered } from '../lib/errors.ts'

/**
 * For a change that says how something should be, which made twice is made once: when its answer gets lost, the founder
 * need not try again what was done, perhaps with a button that by then does the opposite.
 */
export const askAgain = {
  retry: (tries: number, cause: unknown) => tries < 1 && isUnanswered(cause),
  retryDelay: 300,
}
