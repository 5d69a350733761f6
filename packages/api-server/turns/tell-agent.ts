import { type About, mention } from '../conversations/about.ts'
import { type ConversationRow, conversationById, isClosed } from '../conversations/conversation.ts'
import { addEvent, type NewEvent } from '../conversations/events.ts'
import { roomOf } from '../conversations/room.ts'
import type { Store, Touch } from '../store/store.ts'
import { lastRun, wasStopped } from './current-run.ts'
import { DECISION, openRun, saveForLater, speak } from './speak.ts'
import { touchConversation } from './touch-conversation.ts'

export interface News {
  /** What became of it: "Approved", "Task changed". */
  what: string
  /** Absent where that is the conversation itself. */
  about?: About
  text?: string | null | undefined
}

interface Telling {
  /** Whether it is a reason to take a turn, or only to be heard with the next one. */
  goesOn?: boolean
  /** The founder asks for changes: those are their own words, and take up what they had stopped. */
  isAsked?: boolean
  /** What set off the turn that it begins. */
  trigger?: string
  /** How the stream shows it, where that isn't as a decision about the record itself. */
  event?: Partial<Omit<NewEvent, 'id' | 'title'>>
}

/**
 * Tells an agent what became of a record, so that it goes on from there; or, where there is nothing to go on with,
 * whenever its next turn begins. The stream shows it once, as an event that keeps which record it is about.
 */
export function tellAgent(
  store: Store,
  touch: Touch,
  conversationId: string,
  news: News,
  { goesOn = true, isAsked, trigger = 'decision', event }: Telling = {},
) {
  const conversation = conversationById(store, conversationId)
  const said = { userId: null, content: worded(news) }
  const shown = { ...eventOf(news), ...event }
  const asked = awaitsReply(store, conversation.id)
  const id =
    goesOn && !rests(store, conversation, isAsked) && (shown.type === DECISION || !asked)
      ? speak(
          store,
          touch,
          conversation.id,
          asked ? { ...said, content: `${said.content}\n\n${STILL_ASKED}` } : said,
          trigger,
        )
      : saveForLater(store, conversation, said)
  addEvent(store, conversation, { ...shown, id })
  touchConversation(store, touch, conversation)
}

/** The founder reads the latest message, and no longer sees that an earlier one waits for them. */
const STILL_ASKED =
  'Your last message asked the founder something. Unless this or their own words answer it, it is still open: ask it again, and wait for the answer.'

/** As the agent reads it, to whom only the founder speaks unquoted: what a Build said last may have several paragraphs. */
function worded({ what, about, text }: News) {
  const title = about ? `${what}: ${mention(about)}` : what
  if (!text) return title
  return text.includes('\n') ? `${title}\n\n> ${text.replaceAll('\n', '\n> ')}` : `${title}. ${text}`
}

/** As the founder reads it. */
export const eventOf = ({ what, about, text }: News): NewEvent => ({
  type: DECISION,
  title: about ? `${what}: ${about.name}` : what,
  description: text,
  resourceType: about?.kind.toLowerCase(),
  resourceId: about?.id,
})

/** What the founder ended, stopped or switched off is taken up again by nothing but their own words. */
export const rests = (store: Store, conversation: ConversationRow, isAsked = false) =>
  !openRun(store, conversation.id) &&
  (isClosed(conversation) ||
    (!isAsked && wasStopped(store, conversation.id)) ||
    !!roomOf(conversation.kind).isOff?.(store, conversation))

/** Its agent asked something, and only the founder can answer: a turn for anything else would bury the question. */
export function awaitsReply(store: Store, conversationId: string) {
  const run = lastRun(store, conversationId)
  return !!run?.finished_at && run.status === 'AwaitingInput' && !!run.waits_for_reply
}
