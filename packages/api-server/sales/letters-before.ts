// Sales hears a lead by mail from its own first letter on. Whoever inquired by themselves was answered as a customer until
// then, and an agent that doesn't know of it writes to a stranger.
import type { SalesLead } from '@quorvane/operating-contracts'
import { type CaseRow, messagesOfCase } from '../cases/case.ts'
import { isMailbox } from '../cases/known-sources.ts'
import { offeredReplyOf, savedReplyOf } from '../cases/reply-field.ts'
import { oneAddress } from '../integrations/gmail/email-address.ts'
import type { Store } from '../store/store.ts'
import { latest, shortened } from '../text.ts'
import { documentOf, readableDocument, type SalesRow } from './sales-record.ts'

/** All that they ever wrote about, each in a case. */
function casesByMail(store: Store, workspaceId: string) {
  const cases = store
    .all<CaseRow>('SELECT * FROM cases WHERE workspace_id = ?', workspaceId)
    .filter(({ source }) => source !== null && isMailbox(source))
    .map(row => ({ row, address: oneAddress(row.customer_ref) }))
  return ({ email }: SalesLead) => {
    const address = email && oneAddress(email)
    return address ? cases.filter(one => one.address === address).map(({ row }) => row) : []
  }
}

/** Answers for each lead of a company; the oldest letter comes first. */
export function lettersBeforeSales(store: Store, workspaceId: string) {
  const casesOf = casesByMail(store, workspaceId)
  return (lead: SalesLead) => {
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
  }
}

/** For each lead of a company, what lies ready in a case of theirs: a draft beside it would tell them the same twice. */
export function answersInCases(store: Store, workspaceId: string) {
  const casesOf = casesByMail(store, workspaceId)
  return (lead: SalesLead) =>
    casesOf(lead)
      .filter(({ state }) => state === 'open')
      .flatMap(row => savedReplyOf(store, row.id) ?? offeredReplyOf(store, row) ?? [])
}

/** A lead or an audience whole, for agents. */
export function readableRecord(store: Store, row: SalesRow) {
  return { ...(row.kind === 'lead' && saidInCases(store, row)), ...readableDocument(row) }
}

function saidInCases(store: Store, row: SalesRow) {
  const lead = documentOf<SalesLead>(row)
  const letters = lettersBeforeSales(store, row.workspace_id)(lead)
  const before = latest(letters, one => ({ ...one, content: shortened(one.content, 10_000) }))
  const ready = answersInCases(store, row.workspace_id)(lead)
  return {
    ...(before.length && { lettersBeforeSales: before }),
    ...(ready.length && { answersReadyUnderOperations: ready }),
  }
}
