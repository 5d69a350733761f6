// The systems in which customers write to the company: its own tool server, and the founder's mailbox.
import { type ConnectionRow, checkOf, connectionsOf } from '../integrations/connection.ts'
import { caseSourceOf, mailboxOf } from '../integrations/gmail-connection.ts'
import { lastCheck, urlOf } from '../integrations/tool-server/company-server.ts'
import type { Means } from '../means.ts'
import { Refusal } from '../refusal.ts'
import type { Store } from '../store/store.ts'
import type { CaseRow } from './case.ts'
import type { SourceStatus } from './records.ts'
import type { SupportSource } from './support-source.ts'
import { withToolServerSource } from './tool-server-source.ts'

/** Another kind is named here first: what is missing elsewhere, the compiler tells. */
type SupportKind = 'company-mcp' | 'gmail'

/** A connection by which cases come, or could come. */
export interface KnownSource {
  kind: SupportKind
  connection: ConnectionRow
  /** Cases name it, so that they outlive the connection. */
  address: string
  /** What founders call it. */
  name: string
}

export const isMailbox = (address: string) => address.startsWith('mailto:')

/** For a case that was made of a thread of the social inbox: it goes on there, and is answered there. */
export const INBOX = 'inbox'
export const threadIdOf = ({ source, external_id }: CaseRow) => (source === INBOX ? external_id : null)

/** Elsewhere, as in a mailbox or on a network, a status is where the case stands here. */
export const keepsStatus = (source: string | null) =>
  source !== null && source !== INBOX && !isMailbox(source)

type Found = Pick<KnownSource, 'address' | 'name'> | null

/** In the order in which they are asked where several are connected. */
const SOURCES: Record<SupportKind, (connection: ConnectionRow) => Found> = {
  'company-mcp': server =>
    lastCheck(server).capabilities.includes('support')
      ? { address: urlOf(server), name: lastCheck(server).server || 'Company tool server' }
      : null,
  gmail: mailbox => ({
    address: caseSourceOf(mailbox),
    name: mailboxOf(mailbox),
  }),
}
export const SUPPORT_KINDS = Object.keys(SOURCES) as SupportKind[]

export const supportSourcesOf = (store: Store, workspaceId: string): KnownSource[] =>
  SUPPORT_KINDS.flatMap(kind => {
    const [connection] = connectionsOf(store, workspaceId, kind)
    const found = connection && SOURCES[kind](connection)
    return found ? [{ kind, connection, ...found }] : []
  })

const sourceOf = (store: Store, row: CaseRow) =>
  supportSourcesOf(store, row.workspace_id).find(({ address }) => address === row.source)

/** Since when a case's source lets nobody in. One that was only out of reach may be back: whoever asks it hears. */
export function unavailableSince(store: Store, row: CaseRow): string | null {
  if (threadIdOf(row)) return null
  const source = sourceOf(store, row)
  if (!source) return row.synced_at ?? row.updated_at
  const check = checkOf(source.connection)
  return check.refused ? check.at : null
}

/** The source that a case came from, as long as it is connected. */
export function sourceOfCase(store: Store, row: CaseRow): KnownSource {
  const source = sourceOf(store, row)
  if (source) return source
  throw new Refusal(
    'PRECONDITION_FAILED',
    row.source
      ? 'The support source of this case is not connected.'
      : 'This case did not come from a support source.',
  )
}

export async function withSupportSource<Result>(
  services: Means,
  known: KnownSource,
  work: (source: SupportSource) => Promise<Result>,
): Promise<Result> {
  switch (known.kind) {
    case 'company-mcp':
      return withToolServerSource(services, known.connection, work)
    case 'gmail': {
      // Loaded with the first look into a mailbox: no start should wait for it.
      const { withMailboxSource } = await import('./mailbox-source.ts')
      return withMailboxSource(services, known, work)
    }
  }
}

/** Which ones its source can set for a case; none where it closes here alone. */
export const statusesOf = async (services: Means, row: CaseRow): Promise<SourceStatus[]> =>
  keepsStatus(row.source)
    ? withSupportSource(services, sourceOfCase(services.store, row), async ({ can }) => can.statuses)
    : []
