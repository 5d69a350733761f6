import { afterEach, beforeEach, expect, it } from 'vitest'
import { METRICS } from '../integrations/tool-server/metric-tools.ts'
import { type FounderAtWork, founderAtWork } from '../testing/founder-at-work.ts'
import { startToolServer } from '../testing/tool-server.ts'
import { fillNetworks } from '../testing/zernio/fill-networks.ts'
import { startZernio, type ZernioStandIn } from '../testing/zernio/stand-in.ts'
import { byChannel } from './list-channels.ts'

const signups = {
  id: 'signups',
  label: 'Signups',
  group: 'Growth',
  description: '',
  version: '1',
  format: 'count',
  goodDirection: 'up',
  aggregation: 'total',
  dimensions: [{ id: 'utm_channel', label: 'Channel' }],
}
const segment = (key: string, label: string, value: number) => ({ key, label, value, series: [] })

let at: FounderAtWork
let zernio: ZernioStandIn
let own: { workspaceSlug: string }
beforeEach(async () => {
  zernio = await startZernio()
  fillNetworks(zernio)
  at = await founderAtWork({ zernioAddress: zernio.address })
  own = { workspaceSlug: at.workspaceSlug }
  await at.founder.saveZernioConnection({ workspaceId: at.workspace.id, key: zernio.key })
})
afterEach(() => Promise.all([at.close(), zernio.close()]))

it('puts what ads cost beside what their channel brought, and keeps it while the source is away', async () => {
  expect((await at.founder.listChannelResults(own)).state).toBe('none')
  const reading = {
    metricId: 'signups',
    value: 42,
    status: 'complete',
    split: {
      dimension: 'utm_channel',
      segments: [
        segment('li_organic', 'LinkedIn', 30),
        segment('li_paid', 'LinkedIn ads', 10),
        segment('mail', 'Newsletter', 2),
      ],
    },
  }
  let answer: unknown = { generatedAt: new Date().toISOString(), readings: [reading] }
  const desk = await startToolServer({
    tools: () => [
      { name: 'read', inputSchema: { type: 'object' }, _meta: { [METRICS]: { metrics: [signups] } } },
    ],
    answer: async () => answer,
  })
  try {
    await at.founder.saveCompanyMcpConnection({
      workspaceId: at.workspace.id,
      url: desk.url,
      token: desk.token,
    })
    const yesterday = new Date(Date.now() - 24 * 3_600_000).toISOString().slice(0, 10)
    zernio.ads.ads.push({
      _id: 'ad-1',
      name: 'Berths',
      platform: 'linkedin',
      status: 'active',
      platformAdAccountId: 'card',
      budget: { amount: 10, type: 'daily' },
      days: [{ date: yesterday, spend: 12.5 }],
    })
    const found = await at.founder.listChannelResults(own)
    expect(found).toMatchObject({
      state: 'available',
      metrics: [{ id: 'signups', format: 'count' }],
      channels: [{ values: { signups: 30 } }, { values: { signups: 10 } }, { key: 'mail' }],
      spend: { currency: 'EUR', byChannel: { li_paid: 1250 } },
    })
    answer = 'nonsense'
    const later = await at.founder.listChannelResults(own)
    expect(later).toEqual({ ...found, note: expect.stringContaining('gave no readings') })
  } finally {
    await desk.close()
  }
})

it.each([
  ['instagram', ['Instagram', 'Meta Ads'], 'Meta Ads'],
  ['instagram', ['Organic social', 'Paid social'], 'Paid social'],
  ['instagram', ['Meta Ads', 'Instagram ads'], 'Instagram ads'],
  ['google', ['Paid social', 'Paid search'], 'Paid search'],
  ['google', ['Paid social', 'Google Ads'], 'Google Ads'],
  ['google', ['Paid social'], undefined],
  ['x', ['X', 'Meta Ads'], 'X'],
  ['x', ['Organic X', 'Newsletter'], undefined],
])('puts what ads on %s cost, among the channels %j, at %s', (platform, labels, channel) => {
  const channels = labels.map(label => ({ key: label, label, values: {} }))
  expect(byChannel(channels, new Map([[platform, 100]]))).toEqual(channel ? { [channel]: 100 } : {})
})

it('keeps the posts of others while the networks can’t be asked', async () => {
  const { outside } = await at.founder.listOutsidePosts(own)
  expect(outside).toMatchObject([{ text: 'A quiet evening at the pier.', accountLabel: '@havn.boats' }])
  zernio.faults.push({ on: 'GET /v1/analytics', does: 402, body: { error: 'Analytics needs the add-on.' } })
  expect(await at.founder.listOutsidePosts(own)).toEqual({
    outside,
    outsideError: 'Zernio refused: Analytics needs the add-on.',
  })
})
