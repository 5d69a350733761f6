// The founder's own message shows before the server has it. While an agent works the conversation is read again
// all the time, and a read that the message has not reached would take it off the screen for a moment.
import type { MissionRecord } from '@quorvane/api-server'
import { replaceEqualDeep } from '@tanstack/react-query'

const unanswered = new Set<string>()

/** Keeps a message on the screen until its sending is answered, whichever way. */
export async function untilAnswered(messageId: string, sending: () => Promise<unknown>): Promise<void> {
  unanswered.add(messageId)
  try {
    await sending()
  } finally {
    unanswered.delete(messageId)
  }
}

function withUnanswered(shown: MissionRecord | undefined, read: MissionRecord): MissionRecord {
  if (unanswered.size === 0) return read
  const before = shown?.messages ?? []
  const arrived = [...read.messages, ...read.queued].filter(({ id }) => !before.some(old => old.id === id))
  const missing = before.filter(
    ({ id, content }) =>
      unanswered.has(id) &&
      !read.messages.some(message => message.id === id) &&
      !arrived.some(message => message.content === content),
  )
  return missing.length > 0 ? { ...read, messages: [...read.messages, ...missing] } : read
}

/** How a newly read conversation takes the place of the one in the cache. */
export const replaceConversation = (shown: unknown, read: unknown): unknown =>
  replaceEqualDeep(shown, withUnanswered(shown as MissionRecord | undefined, read as MissionRecord))
