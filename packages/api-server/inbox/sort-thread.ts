// What the founder makes of a thread besides an answer.
import { randomUUID } from 'node:crypto'
import { type SalesLead, socialPlatformName } from '@quorvane/operating-contracts'
import { z } from 'zod'
import { findCase, waits } from '../cases/case.ts'
import { INBOX } from '../cases/known-sources.ts'
import { setDone } from '../cases/needs-founder.ts'
import { eachOnce, receiveCase } from '../cases/receive-case.ts'
import type { SourceMessage } from '../integrations/tool-server/support-tools.ts'
import type { NetworkComment } from '../integrations/zernio/inbox.ts'
import { Refusal } from '../refusal.ts'
import { findLead, newLead, writeSalesRecord } from '../sales/sales-record.ts'
import { idOf, madeId } from '../store/record-id.ts'
import type { Store } from '../store/store.ts'
import { cut } from '../text.ts'
import { inWorkspace } from '../trpc.ts'
import { answersByThread } from './answers.ts'
import {
  changeThread,
  everyComment,
  findThread,
  lastWord,
  listedOf,
  nameOf,
  suggestionOf,
  type ThreadRow,
  wordsOf,
} from './thread.ts'
import { saidIn } from './thread-case.ts'

const threadId = idOf('inbox_threads')

export const setInboxThreadState = inWorkspace
  .input(z.object({ input: z.object({ threadId, state: z.enum(['open', 'done']) }) }))
  .mutation(({ ctx: { store, workspace }, input: { input } }): void =>
    store.write(touch => {
      const row = findThread(store, workspace.id, input.threadId)
      // Up to what stands here: networks tell some words only minutes after they were said.
      const { at } = lastWord(listedOf(row), wordsOf(row))
      const isDone = input.state === 'done'
      changeThread(store, touch, row, { done_at: isDone ? at : null })
      if (row.case_id) setDone(store, touch, findCase(store, workspace.id, row.case_id), isDone)
    }),
  )

/** Without a lead, one is made of whoever wrote. */
export const attachInboxLead = inWorkspace
  .input(
    z.object({
      input: z.object({
        threadId,
        leadId: idOf('sales_records').optional(),
        /** Who of those that commented; when left out, whom an agent suggested, or who was answered or wrote last. */
        commentId: madeId.optional(),
      }),
    }),
  )
  .mutation(({ ctx: { store, workspace }, input: { input } }): void =>
    store.write(touch => {
      const row = findThread(store, workspace.id, input.threadId)
      if (input.leadId) findLead(store, workspace.id, input.leadId)
      else if (row.lead_id) return
      const place = { id: randomUUID(), workspace_id: workspace.id, kind: 'lead' as const }
      const commentId = input.commentId ?? suggestedFor(row, 'lead')
      const lead_id =
        input.leadId ?? writeSalesRecord(store, touch, place, leadFrom(store, row, commentId)).id
      changeThread(store, touch, row, { lead_id })
    }),
  )

/** It stands beside the thread also once that comment was answered. */
function suggestedFor(row: ThreadRow, what: 'lead' | 'case'): string | null {
  const { suggested, target } = suggestionOf(row)
  return (suggested === what && target) || null
}

function leadFrom(store: Store, row: ThreadRow, commentId: string | null): SalesLead {
  const at = store.now().toISOString()
  const { platform, url } = listedOf(row)
  const { name, handle, text } = writerOf(store, row, commentId)
  return {
    ...newLead(store, row.workspace_id),
    title: cut(name, 200) || 'Somebody',
    contactName: cut(name, 200),
    source: { label: socialPlatformName(platform), url: url ?? '' },
    handles: handle ? [{ platform, handle }] : [],
    activities: [
      { id: randomUUID(), kind: 'note', at, text: `Wrote on ${socialPlatformName(platform)}: ${text}` },
    ],
  }
}

/** Who wrote to the company, and their latest words. */
function writerOf(
  store: Store,
  row: ThreadRow,
  commentId: string | null = null,
): { name: string; handle: string; text: string } {
  const listed = listedOf(row)
  const words = wordsOf(row)
  if (words.kind === 'conversation') {
    const last = words.messages.findLast(({ direction }) => direction === 'in')
    return { name: listed.who || last?.senderName || '', handle: '', text: last?.text ?? listed.text }
  }
  if (words.kind === 'mention') return { name: listed.who, handle: '', text: listed.text }
  const theirs = everyComment(words.comments).filter(({ own }) => !own)
  const answers = (answersByThread(store, row.workspace_id).get(row.id) ?? []).filter(
    ({ state }) => state !== 'failed',
  )
  const lastTalk = ({ id, createdAt }: NetworkComment) => {
    const answered = answers.findLast(({ goesTo }) => 'commentId' in goesTo && goesTo.commentId === id)
    return Math.max(Date.parse(createdAt ?? '') || 0, Date.parse(answered?.at ?? '') || 0)
  }
  const latest = theirs.toSorted((one, other) => lastTalk(one) - lastTalk(other)).at(-1)
  const comment = theirs.find(({ id }) => id === commentId) ?? latest
  if (!comment) throw new Refusal('BAD_REQUEST', 'Nobody has commented here.')
  return { name: nameOf(comment), handle: comment.authorHandle, text: comment.text }
}

/** The one who wrote a message, or all who commented: nobody can tell from outside who of them complains. */
function everybodyIn(store: Store, row: ThreadRow): string {
  const { name } = writerOf(store, row)
  const words = wordsOf(row)
  if (words.kind !== 'comments') return name
  const theirs = everyComment(words.comments).filter(({ own, hidden }) => !own && !hidden)
  return cut([...new Set(theirs.map(nameOf))].join(', '), 200) || name
}

/** Whether the founder was done with a message when they said so of its thread: networks tell some late, unseen until then. */
function doneWithIn(row: ThreadRow) {
  const words = wordsOf(row)
  const comments = words.kind === 'comments' ? everyComment(words.comments) : []
  const heardAt = new Map(comments.map(one => [one.id, one.heardAt]))
  return ({ id, at }: SourceMessage) => Date.parse(heardAt.get(id) ?? at) <= Date.parse(row.done_at ?? '')
}

export const makeInboxCase = inWorkspace
  .input(
    z.object({
      input: z.object({
        threadId,
        /** Whose complaint it is; when left out, whose an agent suggested, or that of everybody who commented. */
        commentId: madeId.optional(),
      }),
    }),
  )
  .mutation(({ ctx: { store, workspace }, input: { input } }): void =>
    store.write(touch => {
      const row = findThread(store, workspace.id, input.threadId)
      if (row.case_id) return
      const { platform, text: post } = listedOf(row)
      const commentId = input.commentId ?? suggestedFor(row, 'case')
      const { text, name } = commentId
        ? writerOf(store, row, commentId)
        : { text: post, name: everybodyIn(store, row) }
      const messages = eachOnce(saidIn(store, row, name))
      const wasDone = doneWithIn(row)
      const isNews = messages.some(said => waits(said) && !wasDone(said))
      // What others wrote under the post before is no part of a complaint, nor what the founder was done with of the rest.
      const isOver = (said: SourceMessage) =>
        commentId ? (said.writer ?? '') !== name : isNews && wasDone(said)
      const reported = {
        title: cut(text, 200) || `${name} on ${socialPlatformName(platform)}`,
        customerRef: name,
        topic: socialPlatformName(platform),
        messages: messages.map(said => ({
          ...said,
          ...(said.author === 'customer' && isOver(said) && { settled: true }),
        })),
      }
      const thread = { source: INBOX, external_id: row.id, source_revision: null, source_status: null }
      const origin = { ...thread, state: 'open' as const, outcome: null }
      const case_id = receiveCase(store, touch, workspace.id, reported, { origin })
      changeThread(store, touch, row, { case_id })
    }),
  )
