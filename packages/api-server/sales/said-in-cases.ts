// Sales hears a lead by mail from its own first letter on. Whoever inquired by themselves was answered as a customer until
// then, and an agent that doesn't know of it writes to a stranger.
import type { SalesLead } from '@quorvane/operating-contracts'
import { todayOf } from '../account/clock.ts'
import { type CaseRow, findCase, messagesOfCase } from '../cases/case.ts'
import { isMailbox } from '../cases/known-sources.ts'
import { offeredReplyOf, savedReplyOf } from '../cases/reply-field.ts'
import { oneAddress } from '../integrations/gmail/email-address.ts'
import type { Store } from '../store/store.ts'
import { latest, shortened } from '../text.ts'
import { chosenDay } from './due-day.ts'
import { type Said, withoutCases } from './keep-said.ts'
import { audiencesOf } from './sales.ts'
import { documentOf, lastSaid, namesIn, pipelineOf, readableDocument, type SalesRow } from './sales-record.ts'

/** Answers for each lead of a company. */
export function saidInCases(store: Store, workspaceId: string) {
  type Case = Pick<CaseRow, 'id' | 'source' | 'customer_ref' | 'state' | 'title'>
  const cases = store.all<Case>(
    'SELECT id, source, customer_ref, state, title FROM cases WHERE workspace_id = ?',
    workspaceId,
  )
  const byAddress = new Map<string, Case[]>()
  for (const one of cases.filter(({ source }) => source !== null && isMailbox(source))) {
    const address = oneAddress(one.customer_ref)
    const known = byAddress.get(address)
    if (known) known.push(one)
    else byAddress.set(address, [one])
  }
  const casesOf = ({ email }: SalesLead) => (email && byAddress.get(oneAddress(email))) || []
  return {
    /** The oldest comes first. */
    lettersBeforeSales(lead: SalesLead) {
      const said = withoutCases(lead).activities.flatMap(({ kind, at }) =>
        kind === 'sent' || kind === 'reply' ? at : [],
      )
      // Mailboxes know no parts of a second: the first letter itself isn't from before.
      const begun = said.sort()[0]?.slice(0, 19)
      return casesOf(lead)
        .flatMap(({ id }) => messagesOfCase(store, id))
        .filter(({ written_at: at }) => !begun || at < begun)
        .map(({ author, writer, written_at: at, content }) => ({
          author,
          ...(writer && { writer }),
          at,
          content,
        }))
        .sort((one, other) => one.at.localeCompare(other.at))
    },
    /**
     * Up to the last answer, if they got one since then: what they wrote after it waits in its case. Once Sales would follow
     * up on that answer, it says too that they are not silent; a call on a day that the founder chose is due all the same.
     */
    answeredSince(lead: SalesLead, since: string): Said[] {
      const said = casesOf(lead)
        .flatMap(({ id, title }) =>
          store.all<Said>(
            `SELECT iif(author = 'support', 'sent', 'reply') AS kind, outside_id AS messageId, substr(?, 1, 300) AS subject,
               content AS text, written_at AS at, case_id AS caseId
             FROM case_messages WHERE case_id = ? AND writer IS NULL`,
            title,
            id,
          ),
        )
        .sort((one, other) => one.at.localeCompare(other.at))
      const answered = said.findLastIndex(({ kind, at }) => kind === 'sent' && at > since) + 1
      const { dueDate } = lead
      const isFollowUp = dueDate && dueDate !== chosenDay(lead) && dueDate <= todayOf(store, workspaceId)
      return answered && isFollowUp && lastSaid(lead)?.caseId ? said : said.slice(0, answered)
    },
    /** A draft beside it would tell them the same twice. */
    answersReady: (lead: SalesLead) =>
      casesOf(lead)
        .filter(({ state }) => state === 'open')
        .flatMap(
          ({ id }) =>
            savedReplyOf(store, id) ?? offeredReplyOf(store, findCase(store, workspaceId, id)) ?? [],
        ),
  }
}

/** A lead or an audience whole, for agents. */
export function readableRecord(store: Store, row: SalesRow) {
  if (row.kind !== 'lead') return readableDocument(row)
  const lead = documentOf<SalesLead>(row)
  const { lettersBeforeSales, answersReady } = saidInCases(store, row.workspace_id)
  const before = latest(lettersBeforeSales(lead), one => ({
    ...one,
    content: shortened(one.content, 10_000),
  }))
  const ready = answersReady(lead)
  const audience = audiencesOf(store, row.workspace_id).find(({ id }) => id === lead.audienceId)
  return {
    ...(before.length && { lettersBeforeSales: before }),
    ...(ready.length && { answersReadyUnderOperations: ready }),
    ...readableDocument(row),
    ...namesIn(pipelineOf(store, row.workspace_id).document, lead),
    // A letter to them makes that offer, and whoever changes the brief writes it whole.
    ...(audience && { audience: { title: audience.title, brief: audience.brief, offer: audience.offer } }),
  }
}
