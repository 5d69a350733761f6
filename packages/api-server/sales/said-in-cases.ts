// Sales hears a lead by mail from its own first letter on. Whoever inquired by themselves was answered as a customer until
// then, and an agent that doesn't know of it writes to a stranger.
import type { SalesLead } from '@quorvane/operating-contracts'
import { type CaseRow, findCase, messagesOfCase } from '../cases/case.ts'
import { isMailbox } from '../cases/known-sources.ts'
import { offeredReplyOf, savedReplyOf } from '../cases/reply-field.ts'
import { oneAddress } from '../integrations/gmail/email-address.ts'
import type { Store } from '../store/store.ts'
import { latest, shortened } from '../text.ts'
import { audiencesOf } from './sales.ts'
import { documentOf, namesIn, pipelineOf, readableDocument, type SalesRow } from './sales-record.ts'

/** Answers for each lead of a company. */
export function saidInCases(store: Store, workspaceId: string) {
  const cases = store
    .all<Pick<CaseRow, 'id' | 'source' | 'customer_ref' | 'state'>>(
      'SELECT id, source, customer_ref, state FROM cases WHERE workspace_id = ?',
      workspaceId,
    )
    .filter(({ source }) => source !== null && isMailbox(source))
    .map(row => ({ ...row, address: oneAddress(row.customer_ref) }))
  const casesOf = ({ email }: SalesLead) => {
    const address = email && oneAddress(email)
    return address ? cases.filter(one => one.address === address) : []
  }
  return {
    /** The oldest comes first. */
    lettersBeforeSales(lead: SalesLead) {
      const said = lead.activities.flatMap(({ kind, at }) => (kind === 'sent' || kind === 'reply' ? at : []))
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
