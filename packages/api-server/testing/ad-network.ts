// Social networks for tests on which ads really run: whoever starts one finds it in the next report, with what it spent.
import { ADS, type AdOptions, type NetworkAd } from '../integrations/tool-server/ad-tools.ts'
import { SOCIAL } from '../integrations/tool-server/social-tools.ts'
import { startToolServer } from './tool-server.ts'

export async function startAdNetwork() {
  const ads: (NetworkAd & Record<string, unknown>)[] = []
  const state = {
    options: {
      currency: 'EUR',
      adAccounts: [
        {
          id: 'card',
          name: 'Havn card',
          usable: true,
          reason: null,
          audiences: [{ id: 'skippers', name: 'Skippers' }],
        },
        { id: 'old', name: 'Old card', usable: false, reason: 'The card has expired.', audiences: [] },
      ],
    } satisfies AdOptions as AdOptions,
    errors: [] as string[],
    /** What happens around a change instead of a plain answer. */
    interrupt: null as ((change: () => void) => unknown) | null,
  }
  const orders: Record<string, unknown>[] = []
  const inputSchema = { type: 'object' as const }
  const account = { id: 'li', platform: 'linkedin', label: 'Havn' }

  function run(given: Record<string, unknown>) {
    orders.push(given)
    const ad = ads.find(({ id }) => id === given.ad)
    if (given.op === 'pause') ad!.status = 'PAUSED'
    else if (given.op === 'resume') ad!.status = 'ACTIVE'
    else if (given.op === 'budget') ad!.dailyBudgetCents = Number(given.dailyBudgetCents)
    else
      ads.push({
        id: `ad-${ads.length + 1}`,
        reference: String(given.reference),
        name: String(given.headline ?? 'Promoted post'),
        platform: 'linkedin',
        status: 'ACTIVE',
        currency: 'EUR',
        dailyBudgetCents: Number(given.dailyBudgetCents),
        days: [],
      })
  }
  const server = await startToolServer({
    tools: () => [
      { name: 'publish_post', inputSchema, _meta: { [SOCIAL]: { does: 'publish', accounts: [account] } } },
      { name: 'take_file', inputSchema, _meta: { [SOCIAL]: { does: 'take_media' } } },
      ...(['report', 'options', 'run'] as const).map(does => ({
        name: `ads_${does}`,
        inputSchema,
        _meta: { [ADS]: { does } },
      })),
    ],
    async answer(tool, given) {
      if (tool === 'publish_post') return { status: 'applied', url: 'https://networks.example/li/1' }
      if (tool === 'ads_report') return { ads, errors: state.errors }
      if (tool === 'ads_options') return state.options
      const change = () => run(given)
      if (tool === 'ads_run' && state.interrupt) return state.interrupt(change)
      if (tool === 'ads_run') change()
      return { status: 'applied' }
    },
  })
  return { ...server, state, ads, orders }
}
export type AdNetworkStandIn = Awaited<ReturnType<typeof startAdNetwork>>
