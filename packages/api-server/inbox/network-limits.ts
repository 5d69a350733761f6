// What each network can't do, said before the founder writes.
import { socialPlatformName } from '@quorvane/operating-contracts'
import type { NetworkComment } from '../integrations/zernio/inbox.ts'
import type { Words } from './thread.ts'

const HOUR_MS = 60 * 60 * 1000
/** Their accounts can write to people at all. */
const TAKE_MESSAGES = ['instagram', 'facebook', 'x']
/** Both let programs answer for a day, and privately once for each comment; people can answer in them later, too. */
const OF_META = ['instagram', 'facebook']

export const takesMessages = (platform: string) => TAKE_MESSAGES.includes(platform)

/** Why nobody can answer in a thread. */
export function limitOf(platform: string, words: Words, now: Date): string | null {
  const name = socialPlatformName(platform)
  switch (words.kind) {
    case 'mention':
      return `${name} takes no answer to a mention from here. Open the post to answer there.`
    case 'comments':
      return null
    case 'conversation':
      return takesMessages(platform)
        ? tooLate(platform, words.messages, now)
        : `${name} lets nobody answer messages from here.`
  }
}

export function tooLate(
  platform: string,
  messages: readonly { direction: string; createdAt: string }[],
  now: Date,
): string | null {
  const name = socialPlatformName(platform)
  const last = messages.findLast(({ direction }) => direction === 'in')
  const isOpen =
    !OF_META.includes(platform) || (last && now.getTime() - Date.parse(last.createdAt) < 24 * HOUR_MS)
  return isOpen
    ? null
    : `${name} takes an answer from here only within a day of their last message. In ${name} itself it can still be given.`
}

export const canAnswerPrivately = (
  platform: string,
  { own, createdAt }: Pick<NetworkComment, 'own' | 'createdAt'>,
  now: Date,
) =>
  OF_META.includes(platform) &&
  !own &&
  createdAt !== null &&
  now.getTime() - Date.parse(createdAt) < 7 * 24 * HOUR_MS
