import { z } from 'zod'
import { agentTool } from '../host-tools/agent-tool.ts'
import { outward } from '../host-tools/outward-words.ts'
import { offerInThread, threadFieldOf } from '../inbox/thread-field.ts'
import { Refusal } from '../refusal.ts'
import { idOf } from '../store/record-id.ts'
import { documentOf, findWorkRow } from '../work/work-rows.ts'
import { hasDelivered } from './bug-build.ts'
import { askerOf, type CaseMessageRow, findCase, lastWordIn, messagesOfCase } from './case.ts'
import { addCaseEvent } from './case-events.ts'
import { caseRead } from './case-situation.ts'
import { handOff } from './hand-off.ts'
import { caseOf } from './investigation.ts'
import { statusesOf } from './known-sources.ts'
import type { CaseFinding, TriageDigest } from './records.ts'
import { FOUNDERS_DRAFT, offeredReplyOf, savedReplyOf } from './reply-field.ts'

const words = (longest: number) => z.string().trim().min(1).max(longest)

const finding = z.object({
  summary: words(2000).describe(
    'What happened and why, for the founder: two or three sentences. It stays: where your reply promises what only the founder can do, such as a refund, say what it promises.',
  ),
  nextStep: words(500).describe(
    'What should happen now, shown until the customer is answered; of a case that is ready to close, why it can be closed.',
  ),
  disposition: z.enum(['ready_to_close', 'needs_reply', 'needs_work', 'waiting']),
  verification: z.object({
    status: z.enum(['verified', 'needs_evidence']),
    notes: z.array(words(500)).max(20).default([]).describe('What is still to be checked.'),
  }),
  evidence: z.array(words(1000)).max(20).default([]),
  founderQuestions: z.array(words(500)).max(5).default([]).describe('Only what the founder alone can know.'),
  reply: outward(words(5000))
    .optional()
    .describe(
      'The answer to the customer, ready to be sent, in plain text; no file can go with it. Not before the cause is verified.',
    ),
  noReplyReason: words(500).optional(),
  status: z
    .object({ value: words(200), reason: words(500) })
    .optional()
    .describe('The status that the case should have in the support source, by its value there.'),
  waitFor: z
    .object({ on: z.enum(['customer', 'fix']), until: z.iso.datetime({ offset: true }), note: words(500) })
    .optional()
    .describe(
      'When to look at the case again, and for what. A finished Build doesn’t bring you back: give this where your reply promises word of the fix.',
    ),
  diagnosis: z.enum(['suspected_bug', 'verified_bug']).optional(),
  productWork: z
    .object({
      workItemId: idOf('work_items')
        .nullish()
        .describe(
          'To go on with work that came of this case before, or of another customer’s who has the same problem, its id; null for another problem, which is work of its own.',
        ),
      title: words(160),
      description: words(20_000).describe(
        'The whole problem, also when you go on with earlier work: it can take the place of what stood there.',
      ),
      acceptanceCriteria: words(20_000),
      workingDirectory: z
        .string()
        .optional()
        .describe('The folder of the product that it is about, as the case lists them.'),
    })
    .optional()
    .describe('What the product should change so that no customer has to write this again.'),
})

/** Others go on reporting the same until the change is out. That is no reason to build it twice. */
const DELIVERED =
  'The agent of this Build has finished, and its change waits for the founder’s review. Customers meet the fault until the change is out: tell the founder that it waits, and ask for no other Build. Only a fault that the change itself leaves is new work: save the report again with null as workItemId.'

/** Not of an initiative's work: its agent is told of a verified bug, and an approved plan can't be changed there. */
const KEPT =
  'This work keeps its earlier description. Where yours tells of something new, say so to the founder, who can add it there under Product.'

/** What the founder types in the field is on their device alone until it is saved. */
const MAYBE_EDITED =
  'If the founder has changed your earlier answer in the reply field, their text stays there instead of this one, with what you take back now. So put the new answer into your last message too.'

// What came between the customer's words and the answer to them.
const ANSWERED = 'The customer was answered meanwhile.'
const WRITTEN_AGAIN = 'The customer wrote again meanwhile: your next look is about that.'

/** Under a post, others go on commenting and are answered, and the answer stands beneath the comment that it is for. */
function isAnsweredSince(messages: CaseMessageRow[], answers: string | undefined): boolean {
  const seen = messages.findIndex(({ id }) => id === answers)
  const isToThem = ({ author, writer, settled }: CaseMessageRow) =>
    author === 'support' && !writer && !settled
  return messages[seen]?.author === 'customer'
    ? messages[seen].settled === 1
    : messages.slice(seen + 1).some(isToThem)
}

export const reportCase = agentTool({
  name: 'report_case',
  description:
    'Save what you found out about the customer’s case of this run. The founder reads it beside the conversation, with your answer ready in the reply field. Nothing reaches the customer by it.',
  input: finding,
  async check({ services, conversation }, { status }) {
    const caseId = status && caseOf(services.store, conversation)
    if (!caseId) return
    const row = findCase(services.store, conversation.workspace_id, caseId)
    // One that can't be asked now keeps no finding from the founder.
    const known = await statusesOf(services, row).catch(() => null)
    if (!known || known.some(({ value }) => value === status.value)) return
    const named = known.map(({ value, label }) => `${value}${label ? ` (${label})` : ''}`).join(', ')
    throw new Refusal(
      'BAD_REQUEST',
      named
        ? `The support source knows only these statuses: ${named}.`
        : 'The source of this case keeps no status. Leave it out.',
    )
  },
  run({ services, accountId, touch, conversation, run }, given) {
    const { store } = services
    const caseId = caseOf(store, conversation)
    if (!caseId) throw new Refusal('PRECONDITION_FAILED', 'This run is not about a case.')
    const row = findCase(store, conversation.workspace_id, caseId)
    const caseIds = [row.id]
    // Looked at again at once, a case would keep its agent busy for ever.
    if (given.waitFor && new Date(given.waitFor.until) <= store.now())
      throw new Refusal('BAD_REQUEST', 'Name a time to come at which to look again.')
    const isVerified = given.verification.status === 'verified'
    // A Build may start on this word alone.
    if (given.diagnosis === 'verified_bug' && !isVerified)
      throw new Refusal('BAD_REQUEST', 'What still needs evidence is a suspected bug.')
    const group: CaseFinding = {
      caseIds,
      summary: given.summary,
      disposition: given.disposition,
      verification: given.verification,
      evidence: given.evidence.map(detail => ({ caseId: row.id, detail })),
      founderQuestions: given.founderQuestions,
      ...(given.diagnosis && { diagnosis: given.diagnosis }),
      ...(given.status && {
        statusRecommendations: [{ caseId: row.id, status: given.status.value, reason: given.status.reason }],
      }),
      ...(given.noReplyReason && { replyOmissions: [{ caseId: row.id, reason: given.noReplyReason }] }),
      ...(given.disposition === 'ready_to_close' && {
        closureReason: given.nextStep,
        relevance: given.nextStep,
      }),
      ...(given.productWork &&
        handOff(services, accountId, touch, {
          row,
          conversation,
          run,
          work: given.productWork,
          diagnosis: given.diagnosis,
        })),
    }
    const { revision: sourceRevision, answers } = caseRead(run, row.id)
    const hadAnswer = offeredReplyOf(store, row) !== null
    const triage: TriageDigest = {
      automationRunId: run.id,
      groups: [group],
      reports: [{ caseId: row.id, sourceRevision }],
    }
    store.run(
      'UPDATE cases SET triage = ?, check_back_at = ? WHERE id = ?',
      JSON.stringify(triage),
      given.waitFor && row.state === 'open' ? new Date(given.waitFor.until).toISOString() : null,
      row.id,
    )
    const say = (event: Omit<Parameters<typeof addCaseEvent>[3], 'author'>) =>
      addCaseEvent(store, touch, row, { ...event, author: 'agent' })
    const asks = given.founderQuestions.length > 0 && { asks: answers ?? null, runId: run.id }
    say({ kind: 'assessment', body: given.summary, metadata: { nextStep: given.nextStep, ...asks } })
    if (given.waitFor) {
      const { note, ...wait } = given.waitFor
      say({ kind: 'decision', body: note, metadata: { kind: 'wait', ...wait } })
    }
    const messages = messagesOfCase(store, row.id)
    const asker = askerOf(messages, row, answers)
    const thread = threadFieldOf(store, row.id, asker)
    const last = lastWordIn(messages, row)
    const isOvertaken = thread?.underPost ? isAnsweredSince(messages, answers) : last?.id !== answers
    if (given.reply && isVerified) {
      say({ kind: 'suggestion', body: given.reply, metadata: { runId: run.id, answers: answers ?? null } })
      if (!isOvertaken) offerInThread(store, touch, { ...row, customer_ref: asker }, given.reply, 'agent')
    }
    const { productWorkItem, productHandoffError, bugBuild } = group
    const work = productWorkItem && findWorkRow(store, row.workspace_id, productWorkItem.id)
    const isHeld = thread ? thread.draft?.by === 'founder' : savedReplyOf(store, row.id)
    const replyWithheld = !isVerified
      ? 'The founder sees no reply while the verification needs evidence.'
      : isHeld
        ? `The reply field holds another answer. ${FOUNDERS_DRAFT}`
        : (isOvertaken && (thread?.underPost || last?.author === 'support' ? ANSWERED : WRITTEN_AGAIN)) ||
          thread?.limit
    const replyOffered = Boolean(given.reply) && !replyWithheld
    return {
      saved: true,
      replyOffered,
      ...(replyOffered && hadAnswer && !thread && { mayBeEdited: MAYBE_EDITED }),
      ...(given.reply && replyWithheld && { replyWithheld }),
      productWorkItem,
      productHandoffError,
      bugBuild,
      ...(work &&
        (hasDelivered(store, work.id)
          ? { buildHasDelivered: DELIVERED }
          : !work.mission_id &&
            documentOf(work).description !== given.productWork?.description && { descriptionKept: KEPT })),
    }
  },
})
