// On which networks a lead can be written to, and why not on the others.
import { handleName, type SalesLead, socialPlatformName } from '@quorvane/operating-contracts'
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
import { talkBegunWith, talksWith } from './lead-talks.ts'
import type { LeadChannel } from './records.ts'
import { findLead } from './sales-record.ts'

export const getLeadChannels = inWorkspace
  .input(z.object({ recordId: idOf('sales_records') }))
  .query(async ({ ctx, input: { recordId } }): Promise<{ channels: LeadChannel[] }> => {
    const { lead } = findLead(ctx.store, ctx.workspace.id, recordId)
    const networks = new Set([
      ...(lead.handles ?? []).map(({ platform }) => platform),
      ...talksWith(ctx.store, [recordId]).map(row => listedOf(row).platform),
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

interface Address {
  accountId: string
  /** None where this message begins one. */
  conversationId: string | null
  /** Who gets the message, as the screen names them. */
  to: string
}
const placeIn = (talk: ThreadRow, to: string) => ({
  accountId: talk.account_id,
  conversationId: talk.external_id,
  to,
})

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
    const handle = handleName(handleOn(lead, platform) ?? '')
    const talks = talksWith(services.store, [leadId]).filter(row =>
      own.some(({ id }) => id === row.account_id),
    )
    const begun = talkBegunWith(talks, handle)
    let place = begun ? placeIn(begun, handle) : null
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
    const [talk] = talks
    if (!place && talk) place = placeIn(talk, listedOf(talk).who || lead.title)
    if (!place)
      return closed(
        `${name} lets companies only answer, and they haven’t written to you yet. A comment is answered under Growth.`,
      )
    const late = tooLate(platform, await readMessages(access, place), services.store.now())
    return late ? closed(late) : { address: place, reason: null }
  } catch (cause) {
    if (cause instanceof Refusal) return closed(cause.message)
    throw cause
  }
}
