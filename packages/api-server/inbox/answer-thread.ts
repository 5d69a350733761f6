// The founder answers in a thread: publicly, or once in private to who wrote a comment.
import { answerAction } from '@quorvane/operating-contracts'
import { z } from 'zod'
import type { Context } from '../context.ts'
import type { ActionRow } from '../decisions/action-row.ts'
import { decide } from '../decisions/decide-action.ts'
import { dispatchSoon, type ExecutionRow, queueExecution, settle } from '../decisions/execution.ts'
import { propose } from '../decisions/propose.ts'
import { notFound, Refusal } from '../refusal.ts'
import { requirePublishing } from '../social/publishing.ts'
import { requireCurrent, seenRevision } from '../store/current.ts'
import { once, requestId } from '../store/once.ts'
import { idOf, madeId } from '../store/record-id.ts'
import type { Touch } from '../store/store.ts'
import { inWorkspace } from '../trpc.ts'
import {
  type Answer,
  type AnswerPayload,
  answersByThread,
  canRepeat,
  hasAnsweredPrivately,
  openReply,
} from './answers.ts'
import { canAnswerPrivately, limitOf } from './network-limits.ts'
import { chosenAccount } from './read-networks.ts'
import type { InboxReplyOutcome } from './records.ts'
import { everyComment, findThread, listedOf, nameOf, putDraft, type ThreadRow, wordsOf } from './thread.ts'

const threadId = idOf('inbox_threads')
const words = z.string().max(10_000)
const written = {
  threadId,
  text: words,
  /** The comment that it answers. */
  target: madeId.nullable(),
  expectedRevision: seenRevision,
}
const spoken = words.trim().min(1, 'Write an answer first.')

/** Answers with the revision to go on from. */
export const saveInboxDraft = inWorkspace
  .input(z.object({ input: z.object(written), requestId }))
  .mutation(({ ctx: { store, workspace }, input: request }): { draftRevision: number } =>
    store.write(touch =>
      once(store, workspace.id, 'saveInboxDraft', request, () => {
        const { input } = request
        const row = findThread(store, workspace.id, input.threadId)
        requireCurrent(row.draft_revision, input.expectedRevision)
        if (openReply(answersByThread(store, workspace.id).get(row.id) ?? []))
          throw new Refusal('CONFLICT', 'A reply is on its way. Wait until it is confirmed.')
        putDraft(store, touch, row, { text: input.text, target: input.target, by: 'founder' })
        return { draftRevision: row.draft_revision + 1 }
      }),
    ),
  )

type Signed = Context & { account: NonNullable<Context['account']> }

/** The founder's press proposes and approves at once. */
function send(
  ctx: Signed,
  touch: Touch,
  row: ThreadRow,
  payload: Pick<AnswerPayload, 'to' | 'text' | 'goesTo'>,
) {
  const place = { workspaceId: row.workspace_id, missionId: null, atOnce: true }
  if (!chosenAccount(requirePublishing(ctx, row.workspace_id), row.account_id)) throw notFound('account')
  const { id: actionId, actionHash } = propose(ctx, touch, place, answerAction, {
    threadId: row.id,
    platform: listedOf(row).platform,
    accountId: row.account_id,
    ...payload,
  })
  return decide(ctx, ctx.account.id, { actionId, decision: 'approve', expectedActionHash: actionHash })
    .executionId!
}

async function outcomeOf(ctx: Signed, executionId: string): Promise<InboxReplyOutcome> {
  await dispatchSoon(ctx, executionId)
  const { state, summary } = ctx.store.get<ExecutionRow>(
    'SELECT * FROM executions WHERE id = ?',
    executionId,
  )!
  const told = { succeeded: 'sent', failed: 'refused', unconfirmed: 'unconfirmed' } as const
  return { status: state in told ? told[state as keyof typeof told] : 'sending', reason: summary }
}

/** While a reply isn't confirmed, this looks for it, and sends the very same one again where it isn't there. */
export const sendInboxReply = inWorkspace
  .input(z.object({ input: z.object({ ...written, text: spoken }), requestId }))
  .mutation(async ({ ctx, input: request }): Promise<InboxReplyOutcome> => {
    const { store, workspace } = ctx
    const { input } = request
    const executionId = store.write(touch =>
      once(store, workspace.id, 'sendInboxReply', request, () => {
        const row = findThread(store, workspace.id, input.threadId)
        const open = openReply(answersByThread(store, workspace.id).get(row.id) ?? [])
        if (open) return repeat(ctx, touch, open)
        requireCurrent(row.draft_revision, input.expectedRevision)
        const said = wordsOf(row)
        const limit = limitOf(listedOf(row).platform, said, store.now())
        if (limit) throw new Refusal('PRECONDITION_FAILED', limit)
        const { text, target } = input
        putDraft(store, touch, row, { text, target, by: 'founder' })
        if (said.kind !== 'comments')
          return send(ctx, touch, row, {
            to: listedOf(row).who || 'them',
            text,
            goesTo: { kind: 'conversation', conversationId: row.external_id },
          })
        const comment = target ? commentIn(row, target) : null
        return send(ctx, touch, row, {
          to: comment ? nameOf(comment) : 'everyone under the post',
          text,
          goesTo: { kind: 'comments', postId: row.external_id, commentId: target },
        })
      }),
    )
    return outcomeOf(ctx, executionId)
  })

function commentIn(row: ThreadRow, id: string) {
  const said = wordsOf(row)
  const comment = said.kind === 'comments' && everyComment(said.comments).find(one => one.id === id)
  if (!comment) throw notFound('comment')
  return comment
}

function repeat(ctx: Signed, touch: Touch, open: Answer): string {
  const { store } = ctx
  if (!canRepeat(open, store.now()))
    throw new Refusal(
      'CONFLICT',
      open.state === 'unconfirmed'
        ? 'This reply is too old to be sent again as the same one. Look there, then discard it here.'
        : 'This reply is on its way.',
    )
  settle(ctx, touch, open.executionId, { state: 'failed', summary: 'Sent again.' }, 'founder')
  store.run(`UPDATE actions SET status = 'Approved', result_summary = NULL WHERE id = ?`, open.actionId)
  return queueExecution(store, store.get<ActionRow>('SELECT * FROM actions WHERE id = ?', open.actionId)!)
}

/** The founder knows what became of a reply, or no longer wants it. */
export const discardInboxReply = inWorkspace
  .input(z.object({ input: z.object({ threadId }) }))
  .mutation(({ ctx, input: { input } }): void =>
    ctx.store.write(touch => {
      const { store, workspace } = ctx
      const row = findThread(store, workspace.id, input.threadId)
      const open = openReply(answersByThread(store, workspace.id).get(row.id) ?? [])
      if (open?.state !== 'unconfirmed') throw new Refusal('CONFLICT', 'No reply waits to be confirmed.')
      settle(ctx, touch, open.executionId, { state: 'failed', summary: 'Discarded.' }, 'founder')
      putDraft(store, touch, findThread(store, workspace.id, row.id), null)
    }),
  )

export const sendInboxPrivateReply = inWorkspace
  .input(z.object({ input: z.object({ threadId, commentId: madeId, text: spoken }), requestId }))
  .mutation(async ({ ctx, input: request }): Promise<InboxReplyOutcome> => {
    const { store, workspace } = ctx
    const { commentId, text, ...input } = request.input
    const executionId = store.write(touch =>
      once(store, workspace.id, 'sendInboxPrivateReply', request, () => {
        const row = findThread(store, workspace.id, input.threadId)
        const comment = commentIn(row, commentId)
        const answers = answersByThread(store, workspace.id).get(row.id) ?? []
        if (
          hasAnsweredPrivately(answers, commentId) ||
          !canAnswerPrivately(listedOf(row).platform, comment, store.now())
        )
          throw new Refusal('PRECONDITION_FAILED', 'This comment can’t be answered privately any more.')
        return send(ctx, touch, row, {
          to: nameOf(comment),
          text,
          goesTo: { kind: 'private', postId: row.external_id, commentId },
        })
      }),
    )
    return outcomeOf(ctx, executionId)
  })
