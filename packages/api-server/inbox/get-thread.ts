import { z } from 'zod'
import { customerWaits } from '../cases/needs-founder.ts'
import type { Services } from '../context.ts'
import { settle } from '../decisions/execution.ts'
import type { NetworkComment } from '../integrations/zernio/inbox.ts'
import { notFound } from '../refusal.ts'
import { publishingOf, requirePublishing } from '../social/publishing.ts'
import { idOf, madeId } from '../store/record-id.ts'
import type { Store } from '../store/store.ts'
import { inWorkspace } from '../trpc.ts'
import {
  type Answer,
  answersByThread,
  canRepeat,
  hasAnsweredPrivately,
  openReply,
  STANDS_THERE,
  stands,
  withAnswers,
} from './answers.ts'
import { canAnswerPrivately, limitOf } from './network-limits.ts'
import {
  chosenAccount,
  keepThread,
  readInbox,
  readWords,
  sentenceOf,
  type ThreadPlace,
  threadAt,
} from './read-networks.ts'
import type { InboxComment, InboxThreadView } from './records.ts'
import {
  draftOf,
  findThread,
  isDone,
  type LastWord,
  lastWord,
  listedOf,
  suggestionOf,
  type ThreadRow,
  wordsOf,
} from './thread.ts'

const reference = z.union([
  z.object({ threadId: idOf('inbox_threads') }),
  z.object({ kind: z.enum(['conversation', 'comments', 'mention']), accountId: madeId, externalId: madeId }),
])

type Reference = z.output<typeof reference>

/** Reads one thread at its network; where that fails, it is shown as it was last known. */
export const getInboxThread = inWorkspace
  .input(z.object({ thread: reference }))
  .query(async ({ ctx, input }): Promise<InboxThreadView> => {
    const { store, workspace } = ctx
    const connected = publishingOf(store, workspace.id) !== null
    const row = await find(ctx, workspace.id, input.thread)
    const fault = await refreshThread(ctx, row)
    return { ...viewOf(ctx, findThread(store, workspace.id, row.id)), connected, fault }
  })

/** A list tells no more of a conversation than its last line. Answers why its network could not be asked. */
export const refreshThread = async (services: Services, row: ThreadRow): Promise<string | null> =>
  publishingOf(services.store, row.workspace_id) && readAgain(services, row).catch(sentenceOf)

async function find(services: Services, workspaceId: string, reference: Reference): Promise<ThreadRow> {
  const { store } = services
  if ('threadId' in reference) return findThread(store, workspaceId, reference.threadId)
  if (!threadAt(store, workspaceId, reference) && publishingOf(store, workspaceId))
    await readInbox(services, workspaceId)
  const row = threadAt(store, workspaceId, reference)
  if (!row) throw notFound('thread')
  return row
}

async function readAgain(services: Services, row: ThreadRow): Promise<null> {
  const { store } = services
  const publishing = requirePublishing(services, row.workspace_id)
  const place: ThreadPlace = { kind: row.kind, accountId: row.account_id, externalId: row.external_id }
  if (!chosenAccount(publishing, row.account_id)) throw notFound('account')
  const words = await readWords(publishing, place)
  const answers = answersByThread(store, row.workspace_id).get(row.id) ?? []
  const open = answers.filter(
    one => one.state === 'unconfirmed' && one.goesTo.kind !== 'private' && stands(one, answers, words),
  )
  store.write(touch => {
    keepThread(store, touch, row.workspace_id, { ...place, listed: listedOf(row), words })
    // The network shows what it didn't confirm.
    for (const { executionId } of open) settle(services, touch, executionId, STANDS_THERE, 'source')
  })
  return null
}

/** Not while its case still asks for the founder, who says with “Done” that nobody else needs an answer. */
export const isAllDone = (store: Store, row: ThreadRow, last: LastWord) =>
  isDone(row, last) && !(last.isOurs && othersWait(store, row))

const othersWait = (store: Store, { case_id }: ThreadRow) =>
  !!store.get(`SELECT 1 FROM cases c WHERE id = ? AND ${customerWaits('c')}`, case_id)

function viewOf({ store }: Services, row: ThreadRow): Omit<InboxThreadView, 'connected' | 'fault'> {
  const now = store.now()
  const listed = listedOf(row)
  const answers = answersByThread(store, row.workspace_id).get(row.id) ?? []
  const words = withAnswers(wordsOf(row), answers, now)
  const open = openReply(answers)
  const draft = draftOf(row)
  const { suggested, why } = suggestionOf(row)
  return {
    thread: {
      id: row.id,
      kind: row.kind,
      state: isAllDone(store, row, lastWord(listed, words)) ? 'done' : 'open',
      participant: listed.who,
      platform: listed.platform,
      accountLabel: listed.accountLabel,
      draft: draft && { text: draft.text, target: draft.target },
      draftRevision: row.draft_revision,
      suggested,
      why,
      sending: open ? { isUnderWay: open.state !== 'unconfirmed', canRepeat: canRepeat(open, now) } : null,
      leadId: row.lead_id,
      caseId: row.case_id,
    },
    post: row.kind === 'comments' ? listed.text : null,
    messages: words.kind === 'conversation' ? words.messages : null,
    comments:
      words.kind === 'comments'
        ? words.comments.map(one => withAbilities(one, listed.platform, answers, now))
        : null,
    mention:
      row.kind === 'mention'
        ? { author: listed.who, createdAt: listed.at, text: listed.text, url: listed.url ?? null }
        : null,
    limit: limitOf(listed.platform, words, now),
    unconfirmed: answers
      .filter(one => one.goesTo.kind === 'private' && one.state === 'unconfirmed')
      .map(({ executionId, to, text }) => ({ executionId, to, text })),
  }
}

function withAbilities(
  comment: NetworkComment,
  platform: string,
  answers: readonly Answer[],
  now: Date,
): InboxComment {
  return {
    ...comment,
    canPrivateReply: !hasAnsweredPrivately(answers, comment.id) && canAnswerPrivately(platform, comment, now),
    replies: comment.replies.map(one => withAbilities(one, platform, answers, now)),
  }
}
