// What lies ready to be sent to a customer: the founder's own draft, or an answer that the support agent offers.
import { caseAction, oneLine } from '@quorvane/operating-contracts'
import { threadFieldOf } from '../inbox/thread-field.ts'
import type { JsonObject } from '../records.ts'
import type { Store } from '../store/store.ts'
import { askerOf, type CaseMessageRow, type CaseRow, lastWordIn, messagesOfCase } from './case.ts'
import { type CaseEventRow, eventsOfCase } from './case-events.ts'
import { isMailbox, threadIdOf } from './known-sources.ts'
import type { TriageDigest } from './records.ts'

/** An answer belongs to what it answers: only the latest look offers any, until somebody says more. */
export function suggestionsIn(
  events: CaseEventRow[],
  triage: TriageDigest | null,
  last: CaseMessageRow | undefined,
): CaseEventRow[] {
  if (triage?.groups?.[0]?.verification?.status !== 'verified') return []
  return events
    .filter(({ kind, metadata }) => {
      const { runId, answers } = JSON.parse(metadata) as JsonObject
      return kind === 'suggestion' && runId === triage.automationRunId && answers === (last?.id ?? null)
    })
    .reverse()
}

/** For the support agent. */
export const FOUNDERS_DRAFT =
  'It is the founder’s own draft and stays there: say in your last message what it lacks.'

/** Its answer goes while nobody knows whether a refund was made, and doesn't come back once the founder found out. */
const NO_ANSWER =
  'No answer lies in the reply field: report the case again with one if the customer is still to hear something.'

/**
 * What the founder saved last, until it was sent: also in Gmail itself, where alone a file can go with it, or from a
 * thread of the social inbox, in whichever words.
 */
export function savedDraftOf(store: Store, caseId: string): CaseEventRow | undefined {
  const draft = eventsOfCase(store, caseId).findLast(
    ({ kind, metadata }) => kind === 'draft' && (JSON.parse(metadata) as JsonObject).kind === 'send_reply',
  )
  return draft && !isSent(store, draft) ? draft : undefined
}

function isSent(store: Store, draft: CaseEventRow): boolean {
  const { case_id: caseId, body, created_at: savedAt } = draft
  const thread = threadFieldOf(store, caseId)
  const isSaid = messagesOfCase(store, caseId).some(
    ({ author, settled, written_at: at, content }) =>
      author === 'support' &&
      Date.parse(at) > Date.parse(savedAt) &&
      (thread ? thread.draft?.text !== body : !settled && oneLine(content).includes(oneLine(body))),
  )
  return isSaid || wasSentHere(store, draft)
}

export const wasSentHere = (store: Store, { id, case_id }: CaseEventRow) =>
  !!store.get(
    `SELECT 1 FROM actions WHERE case_id = ? AND type = ? AND status = 'Executed'
     AND payload ->> '$.toolInput.draftEventId' = ?`,
    case_id,
    caseAction.type,
    id,
  )

export const savedReplyOf = (store: Store, caseId: string) => savedDraftOf(store, caseId)?.body ?? null

/** The answer that the support agent's latest look left, and nobody has sent. */
export function offeredReplyOf(store: Store, row: CaseRow): string | null {
  const { id, triage } = row
  const told = triage ? (JSON.parse(triage) as TriageDigest) : null
  return (
    suggestionsIn(eventsOfCase(store, id), told, lastWordIn(messagesOfCase(store, id), row))[0]?.body ?? null
  )
}

/** What lay ready until an operation was not done, while no look has said more since, nor anybody in the conversation. */
function takenAnswerOf(store: Store, row: CaseRow): string | undefined {
  const last = eventsOfCase(store, row.id).findLast(
    ({ kind }) => kind === 'assessment' || kind === 'suggestion',
  )
  const { runId, answers } = JSON.parse(last?.metadata ?? '{}') as JsonObject
  const isTaken = last?.kind === 'suggestion' && runId === null
  return isTaken && answers === lastWordIn(messagesOfCase(store, row.id), row)?.id ? last.body : undefined
}

/** For a run on the case: whom its answer reaches, and which one lies unsent. */
export function howAnswered(store: Store, row: CaseRow, isSupports: boolean) {
  const thread = threadFieldOf(store, row.id)
  if (thread) {
    const messages = messagesOfCase(store, row.id)
    return {
      asker: thread.underPost ? askerOf(messages, row, lastWordIn(messages, row)?.id) : undefined,
      told: [
        `It is answered in the social inbox, where your reply is put: read_social_inbox tells by the threadId ${threadIdOf(row)} whether it still can be.`,
        thread.underPost &&
          'Everybody can read your reply under the post. What is for the customer alone, the founder sends with “Private reply” beside the comment, on Instagram and Facebook: put its words into your last message.',
        thread.underPost?.some(name => name !== row.customer_ref) &&
          'Your reply answers “asker” alone. Somebody else under the post is answered with draft_inbox_reply and their commentId instead. The thread holds one draft: put a second answer into your last message.',
      ],
    }
  }
  const isMailed = isMailbox(row.source ?? '')
  const hasOthers = messagesOfCase(store, row.id).some(
    ({ author, writer }) => author === 'customer' && writer,
  )
  const saved = isSupports && savedReplyOf(store, row.id)
  const unsentAnswer = saved || (isSupports && offeredReplyOf(store, row)) || undefined
  const takenAnswer = isSupports && !unsentAnswer ? takenAnswerOf(store, row) : undefined
  return {
    told: [
      isMailed &&
        'Photos and files that came with the letters are only in Gmail. If you ask the customer for one, tell the founder to look there first.',
      isMailed &&
        hasOthers &&
        `Your reply goes to ${row.customer_ref} alone. Somebody else who wrote here gets theirs from the founder in Gmail: put its words into your last message.`,
      unsentAnswer
        ? `“unsentAnswer” lies in the reply field. ${saved ? FOUNDERS_DRAFT : 'Your next report takes it away: give it again where it still holds.'}`
        : isSupports && row.triage && NO_ANSWER,
      takenAnswer &&
        '“takenAnswer” lay there until an operation was not done, or nobody knew whether it was. Give it again where it is true as things stand now.',
    ],
    unsentAnswer,
    takenAnswer,
  }
}
