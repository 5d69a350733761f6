// Sales hears a lead by mail from its own first letter on. Whoever inquired by themselves was answered as a customer until
// then, and an agent that doesn't know of it writes to a stranger.
import type { SalesLead } from '@quorvane/operating-contracts'
import { type CaseRow, messagesOfCase } from '../cases/case.ts'
import { isMailbox } from '../cases/known-sources.ts'
import { oneAddress } from '../integrations/gmail/email-address.ts'
import type { Store } from '../store/store.ts'
import { latest, shortened } from '../text.ts'
import { documentOf, readableDocument, type SalesRow } from './sales-record.ts'

/** Answers for each lead of a company; the oldest letter comes first. */
export function lettersBeforeSales(store: Store, workspaceId: string) {
  const cases = store
    .all<Pick<CaseRow, 'id' | 'source' | 'customer_ref'>>(
      'SELECT id, source, customer_ref FROM cases WHERE workspace_id = ?',
      workspaceId,
    )
    .filter(({ source }) => source !== null && isMailbox(source))
    .map(({ id, customer_ref }) => ({ id, address: oneAddress(customer_ref) }))
  return ({ email, activities }: SalesLead) => {
    if (!email) return []
    const said = activities.flatMap(({ kind, at }) => (kind === 'sent' || kind === 'reply' ? at : []))
    // Mailboxes know no parts of a second: the first letter itself isn't from before.
    const begun = said.sort()[0]?.slice(0, 19)
    const address = oneAddress(email)
    return cases
      .filter(one => one.address === address)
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

/** A lead or an audience whole, for agents. */
export function readableRecord(store: Store, row: SalesRow) {
  const letters =
    row.kind === 'lead' ? lettersBeforeSales(store, row.workspace_id)(documentOf<SalesLead>(row)) : []
  const before = latest(letters, one => ({ ...one, content: shortened(one.content, 10_000) }))
  return { ...(before.length && { lettersBeforeSales: before }), ...readableDocument(row) }
}
