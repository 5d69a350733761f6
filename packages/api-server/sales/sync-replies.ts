import type { SalesLead } from '@quorvane/operating-contracts'
import { z } from 'zod'
import type { Services } from '../context.ts'
import { followThreads } from '../inbox/follow-threads.ts'
import { tellMessages } from '../inbox/tell-messages.ts'
import { workspacesWith } from '../integrations/connection.ts'
import { isSameAddress } from '../integrations/gmail/email-address.ts'
import { gmailConnections } from '../integrations/gmail-connection.ts'
import { lookOften } from '../look-often.ts'
import { readTogether } from '../read-together.ts'
import { Refusal } from '../refusal.ts'
import { publishingOf } from '../social/publishing.ts'
import { idOf } from '../store/record-id.ts'
import type { Store } from '../store/store.ts'
import { inWorkspace } from '../trpc.ts'
import { heardFrom, lettersFromHere } from './correspondence.ts'
import { freshLeads } from './fresh-leads.ts'
import {
  bounceIdsOf,
  firstMessage,
  hearsCustomers,
  keepBounces,
  keepSaid,
  messageIdsOf,
  withoutCases,
} from './keep-said.ts'
import type { Correspondent } from './letter-owner.ts'
import { readTalks } from './network-replies.ts'
import { saidInCases } from './said-in-cases.ts'
import { rowsOf } from './sales.ts'
import { documentOf, findSalesRow, isPursued, wonStageOf } from './sales-record.ts'

/** Looks for answers to the messages that were sent from here, of one lead or of all. */
export const syncSalesReplies = inWorkspace
  .input(z.object({ recordId: idOf('sales_records').optional() }))
  .mutation(async ({ ctx, input: { recordId } }): Promise<void> => {
    const { store, workspace } = ctx
    if (recordId) findSalesRow(store, workspace.id, recordId)
    await readReplies(ctx, workspace.id, { recordId })
  })

/**
 * Leads answer whether or not the founder looks, and agents that work by the clock write to those who did not. The inbox is
 * read by the same clock, since X takes money for each look.
 */
export const keepRepliesRead = (services: Services) =>
  lookOften({ everySeconds: 600, name: 'sales' }, isStopped => readAllReplies(services, isStopped))

export const readAllReplies = readTogether(async (services, isStopped) => {
  const lists = followThreads(services, isStopped).catch((cause: unknown) => {
    if (!isStopped()) console.error('[inbox]', cause)
  })
  for (const id of workspacesWith(services.store, 'gmail', 'zernio'))
    if (!isStopped() && rowsOf(services.store, id, 'lead').length)
      await readReplies(services, id, { lists }).catch((cause: unknown) => {
        // The founder reads beside the leads why it failed.
        if (!(cause instanceof Refusal) && !isStopped()) console.error('[sales]', cause)
      })
  await lists
  // What Sales heard is told there.
  for (const id of workspacesWith(services.store, 'zernio'))
    if (!isStopped() && publishingOf(services.store, id)) tellMessages(services.store, id)
})

interface Look {
  /** Only for this lead. */
  recordId?: string | undefined
  /** By the clock: those of the networks, which are being read for all. */
  lists?: Promise<void>
}

export async function readReplies(services: Services, workspaceId: string, { recordId, lists }: Look = {}) {
  const { store } = services
  const hearsLost = !hearsCustomers(store, workspaceId)
  const heard = rowsOf(store, workspaceId, 'lead')
    .filter(({ id }) => !recordId || id === recordId)
    .map(row => ({ ...row, lead: documentOf<SalesLead>(row) }))
    .filter(({ lead }) => recordId || !lead.archived)
  // What the others say on networks is told with the messages there.
  const leads = heard.filter(({ lead }) => recordId || hearsLost || isPursued(lead))
  const ids = leads.map(({ id }) => id)
  const won = wonStageOf(store, workspaceId)
  const byClock = lists && { lists, fresh: freshLeads(store, workspaceId) }
  const talks = await readTalks(services, workspaceId, ids, byClock)
  const { answeredSince } = saidInCases(store, workspaceId)
  for (const [at, { id, lead, created_at }] of leads.entries()) {
    // Once Sales wrote to them, it finds their letters itself; what customers ask is no sales talk.
    const inCases = firstMessage(lead) || lead.stageId === won ? [] : answeredSince(lead, created_at)
    const said = [...inCases, ...talks[at]!]
    if (said.length) keepSaid(store, workspaceId, id, said)
  }
  const hasMailbox = gmailConnections(store, workspaceId).length > 0
  if (!hasMailbox && publishingOf(store, workspaceId)) return
  // Loaded with the first look into the mailbox: no start should wait for it.
  const { readLeadLetters } = await import('./lead-letters.ts')
  const written = writtenTo(store, workspaceId)
  await readLeadLetters(services, workspaceId, {
    leads: written,
    ids: heard.map(({ id }) => id),
    keep(id, said, address) {
      const { lastTo, addresses, heardFrom } = written.find(one => one.id === id)!
      const isAmong = (some: readonly string[]) => some.some(one => isSameAddress(one, address ?? ''))
      const isWrittenTo = isAmong(addresses)
      // Others who once answered for them may have their say.
      const isTheirs = address && (isWrittenTo || !isAmong(heardFrom))
      keepSaid(
        store,
        workspaceId,
        id,
        said,
        isTheirs ? { to: address, from: isWrittenTo ? null : lastTo } : null,
      )
    },
    keepBounces: (id, bounces) => keepBounces(store, workspaceId, id, bounces),
  })
}

interface WrittenTo extends Correspondent {
  /** Where the last letter to them went. */
  lastTo: string
  /** Also those of others who answered for them. */
  heardFrom: string[]
}

/** All leads that Sales ever wrote to. */
function writtenTo(store: Store, workspaceId: string): WrittenTo[] {
  const letters = lettersFromHere(store, workspaceId)
  return rowsOf(store, workspaceId, 'lead').flatMap(row => {
    const lead = withoutCases(documentOf<SalesLead>(row))
    if (!firstMessage(lead)) return []
    const sent = lead.activities.filter(({ kind }) => kind === 'sent')
    const own = letters.filter(({ leadId }) => leadId === row.id)
    return {
      id: row.id,
      addresses: [...new Set([lead.email, ...own.map(({ to }) => to)])].filter(Boolean),
      sent: messageIdsOf({ activities: sent.filter(({ platform }) => !platform) }),
      known: [...messageIdsOf(lead), ...own.map(({ messageId }) => messageId)],
      bounces: bounceIdsOf(lead),
      sentAt: sent.map(({ at }) => at).sort(),
      lastTo: own.at(-1)?.to ?? lead.email,
      heardFrom: heardFrom(lead),
    }
  })
}
