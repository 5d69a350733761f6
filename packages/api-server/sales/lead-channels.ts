// On which networks a lead can be written to, and why not on the others.
import { type SalesLead, socialPlatformName } from '@quorvane/operating-contracts'
import { z } from 'zod'
import { takesMessages, tooLate } from '../inbox/network-limits.ts'
import { listedOf, type ThreadRow } from '../inbox/thread.ts'
import { readMessages } from '../integrations/zernio/inbox.ts'
import { findConversation } from '../integrations/zernio/lead-messages.ts'
import type { Means } from '../means.ts'
import { Refusal } from '../refusal.ts'
import { publishingOf, requirePublishing } from '../social/publishing.ts'
import { idOf } from '../store/record-id.ts'
import { inWorkspace } from '../trpc.ts'
import type { LeadChannel } from './records.ts'
import { findLead } from './sales-record.ts'

export const getLeadChannels = inWorkspace
  .input(z.object({ recordId: idOf('sales_records') }))
  .query(async ({ ctx, input: { recordId } }): Promise<{ channels: LeadChannel[] }> => {
    const { lead } = findLead(ctx.store, ctx.workspace.id, recordId)
    const networks = new Set([
      ...(lead.handles ?? []).map(({ platform }) => platform),
      ...talksWith(ctx, ctx.workspace.id, recordId).map(row => listedOf(row).platform),
    ])
    const channels = await Promise.all(
      [...networks].map(async channel => {
        const { address, reason } = await channelTo(ctx, ctx.workspace.id, recordId, lead, channel)
        const handle = handleOn(lead, channel)
        return { channel, handle, open: address !== null, to: address?.to ?? null, reason }
      }),
    )
    return { channels }
  })

const handleOn = (lead: SalesLead, platform: string) =>
  lead.handles?.find(held => held.platform === platform)?.handle ?? null

/** The conversations out of which the founder made this lead. */
const talksWith = ({ store }: Means, workspaceId: string, leadId: string) =>
  store.all<ThreadRow>(
    `SELECT * FROM inbox_threads WHERE workspace_id = ? AND lead_id = ? AND kind = 'conversation'`,
    workspaceId,
    leadId,
  )

interface Address {
  accountId: string
  /** None where this message begins one. */
  conversationId: string | null
  /** Who gets the message, as the screen names them. */
  to: string
}
interface Channel {
  /** None while it is closed. */
  address: Address | null
  reason: string | null
}
const closed = (reason: string): Channel => ({ address: null, reason })

export async function channelTo(
  services: Means,
  workspaceId: string,
  leadId: string,
  lead: SalesLead,
  platform: string,
): Promise<Channel> {
  const name = socialPlatformName(platform)
  if (!takesMessages(platform)) return closed('Nobody can be written to there from here.')
  if (!publishingOf(services.store, workspaceId)) return closed('Connect your accounts to write there.')
  try {
    const { access, accounts, selectedIds } = requirePublishing(services, workspaceId)
    const own = accounts.filter(
      one => one.platform === platform && one.status === 'active' && selectedIds.includes(one.id),
    )
    if (!own.length) return closed(`No ${name} account is connected.`)
    const handle = handleOn(lead, platform)
    let place: (Address & { conversationId: string }) | null = null
    for (const { id: accountId } of own) {
      if (place || !handle) break
      const conversationId = await findConversation(access, { accountId, handle })
      if (conversationId) place = { accountId, conversationId, to: handle }
    }
    if (!place && handle && platform === 'x')
      return {
        address: { accountId: own[0]!.id, conversationId: null, to: handle },
        reason: 'Arrives if they take messages from people they don’t follow.',
      }
    // Somebody who wrote may not have told their handle. They may also be another person than the one it names.
    const talk = talksWith(services, workspaceId, leadId).find(row =>
      own.some(({ id }) => id === row.account_id),
    )
    if (!place && talk) {
      const to = listedOf(talk).who || lead.title
      place = { accountId: talk.account_id, conversationId: talk.external_id, to }
    }
    if (!place) return closed(`${name} lets companies only answer, and they haven’t written to you yet.`)
    const late = tooLate(platform, await readMessages(access, place), services.store.now())
    return late ? closed(late) : { address: place, reason: null }
  } catch (cause) {
    if (cause instanceof Refusal) return closed(cause.message)
    throw cause
  }
}
