import type { ChannelResults } from '@quorvane/api-server'
import { money } from '@quorvane/operating-contracts'

export interface ChannelMoney {
  /** "Cost per signup"; none while nothing is counted. */
  costLabel: string | null
  byChannel: Map<string, { spend: string | null; cost: string | null }>
}

/** What ads cost on each channel, and for each of what is counted first there. */
export function channelMoney({ metrics, channels, spend }: ChannelResults): ChannelMoney | null {
  if (!spend) return null
  const counted = metrics.find(({ format }) => format === 'count')
  return {
    costLabel: counted ? `Cost per ${counted.label.toLowerCase().replace(/s$/, '')}` : null,
    byChannel: new Map(
      channels.map(({ key, values }) => {
        const cents = spend.byChannel[key] ?? 0
        const count = (counted && values[counted.id]) ?? 0
        return [
          key,
          {
            spend: cents > 0 ? money(cents, spend.currency) : null,
            cost: cents > 0 && count > 0 ? money(Math.round(cents / count), spend.currency) : null,
          },
        ]
      }),
    ),
  }
}
