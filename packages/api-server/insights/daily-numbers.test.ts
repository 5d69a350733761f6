import { insightQuery, periodOf } from '@quorvane/operating-contracts'
import { expect, it } from 'vitest'
import { startClocks } from '../clocks.ts'
import { METRICS } from '../integrations/tool-server/metric-tools.ts'
import { calls } from '../sample/sample-agent.ts'
import { type FounderAtWork, founderAtWork } from '../testing/founder-at-work.ts'
import { startToolServer } from '../testing/tool-server.ts'
import { measureUnasked } from './keep-measured.ts'

const HOUR_MS = 3_600_000

/** A company with so many metrics, whose server may lack an answer. */
async function companyWith(
  count: number,
  answers: (metricIds: string[]) => boolean,
  before = async (_: FounderAtWork) => {},
) {
  const world = { now: Date.parse('2026-03-09T00:05:00Z'), asked: 0 }
  const metrics = Array.from({ length: count }, (_, nth) => ({
    id: `m${nth}`,
    label: `M${nth}`,
    format: 'count',
  }))
  const desk = await startToolServer({
    tools: () => [{ name: 'read', inputSchema: { type: 'object' }, _meta: { [METRICS]: { metrics } } }],
    async answer(_, given) {
      const { metricIds } = given as { metricIds: string[] }
      world.asked++
      if (!answers(metricIds)) return 'The database is away.'
      const today = new Date(world.now).getUTCDate()
      return { readings: metricIds.map(metricId => ({ metricId, value: today, status: 'complete' })) }
    },
  })
  const at = await founderAtWork({ now: () => new Date(world.now) })
  await before(at)
  const { url, token } = desk
  await at.founder.saveCompanyMcpConnection({ workspaceId: at.workspace.id, url, token })
  return {
    at,
    world,
    look: async () => {
      world.asked = 0
      await measureUnasked(at.services, at.workspace.id)
      return world.asked
    },
    home: async () =>
      (await at.founder.listLatestReadings({ workspaceSlug: at.workspaceSlug })).map(({ value }) => value),
    async close() {
      await at.close()
      await desk.close()
    },
  }
}

it('reads all of 300 metrics once a day, though one of them breaks every answer that it is in', async () => {
  const company = await companyWith(300, ids => !ids.includes('m40'))
  const { world, look, home } = company
  try {
    // The first look began with the connection.
    await expect.poll(home).toHaveLength(268)
    // The 32 that got no answer are asked for one by one.
    expect(await look()).toBe(32)
    expect(await home()).toEqual(Array.from({ length: 299 }, () => 9))
    world.now += 24 * HOUR_MS
    expect(await look()).toBe(11)
    expect(await home()).toEqual(Array.from({ length: 299 }, () => 10))
    expect(await look()).toBe(1)
    // It never answered, and each question may take the server a minute.
    world.now += 24 * HOUR_MS
    expect(await look()).toBe(11)
    expect(await look()).toBe(0)
  } finally {
    await company.close()
  }
})

it('keeps yesterday’s numbers while the source is away, asks it little, and goes on once it is back', async () => {
  let isAway = false
  const company = await companyWith(200, () => !isAway)
  const { world, look, home } = company
  try {
    await expect.poll(home).toHaveLength(200)
    isAway = true
    world.now += 24 * HOUR_MS
    for (let nth = 0; nth < 8; nth++) expect(await look()).toBeLessThanOrEqual(3)
    expect(await home()).toEqual(Array.from({ length: 200 }, () => 9))
    isAway = false
    await look()
    expect(await home()).toEqual(Array.from({ length: 200 }, () => 10))
  } finally {
    await company.close()
  }
})

it('asks a server that answers errors only once each quarter of an hour, whatever the founder had looked at', async () => {
  let isWell = true
  const company = await companyWith(10, () => isWell)
  const { at, world, look, home } = company
  try {
    await expect.poll(home).toHaveLength(10)
    const period = periodOf({ from: '2026-03-02', to: '2026-03-08' }, 'UTC')
    const query = insightQuery.parse({ metricIds: ['m1'], period })
    await at.founder.refreshInsights({ workspaceSlug: at.workspaceSlug, query, group: 'All' })
    isWell = false
    world.now += 24 * HOUR_MS
    for (let nth = 0; nth < 12; nth++) {
      expect(await look()).toBeLessThanOrEqual(1)
      world.now += HOUR_MS / 4
    }
    isWell = true
    await look()
    expect(await home()).toEqual(Array.from({ length: 10 }, () => 10))
  } finally {
    await company.close()
  }
})

it('shows first at home what founders saw there before all metrics were read', async () => {
  const company = await companyWith(
    10,
    () => true,
    async ({ services: { store }, workspace }) => {
      for (const id of ['m7', 'm9'])
        store.write(() =>
          store.insert('daily_numbers', {
            workspace_id: workspace.id,
            metric_id: id,
            asked_as: '',
            asked_at: '',
            answered: 'complete',
          }),
        )
    },
  )
  const { at, home } = company
  try {
    await expect.poll(home).toHaveLength(10)
    const shown = await at.founder.listLatestReadings({ workspaceSlug: at.workspaceSlug })
    expect(shown.slice(0, 3).map(({ metric }) => metric)).toEqual(['M7', 'M9', 'M0'])
  } finally {
    await company.close()
  }
})

it('shows the numbers of a tool server that comes beside what agents put on record, at home after them', async () => {
  const metric = {
    label: 'Cash',
    description: '',
    format: 'count',
    aggregation: 'snapshot',
    goodDirection: 'up',
  }
  const reading = { metric, value: 500, observedAt: '2026-03-08T12:00:00Z', source: 'Bank' }
  const company = await companyWith(
    40,
    () => true,
    async ({ founder, agent, workspaceSlug }) => {
      const { sessionId } = await founder.startMission({ workspaceSlug, objective: 'Count' })
      await agent.reports(sessionId, calls('record_reading', reading))
      await agent.ends(sessionId)
    },
  )
  try {
    await expect.poll(company.home).toEqual([500, ...Array.from({ length: 40 }, () => 9)])
    const { founder, workspaceSlug } = company.at
    const measured = async () =>
      (await founder.getInsights({ workspaceSlug })).snapshot?.result.readings.length
    await expect.poll(measured).toBe(32)
    // Nothing is new then.
    expect(await company.look()).toBe(0)
  } finally {
    await company.close()
  }
})

it('reads the day that ended before the morning’s runs begin', async () => {
  let runs = () => 0
  let begun: number[] = []
  const { at, world, home, close } = await companyWith(1, () => begun.push(runs()) > 0)
  try {
    await expect.poll(home).toEqual([9])
    const config = {
      version: 2,
      kind: 'scheduled',
      cronExpression: '0 8 * * *',
      name: 'Morning round',
      guidance: 'How many are open?',
      engine: 'claude',
      model: 'claude-opus-5-5',
    } as const
    const { id } = await at.founder.saveAutomation({ workspaceSlug: at.workspaceSlug, config, enabled: true })
    runs = () => at.services.store.all('SELECT id FROM conversations WHERE subject_id = ?', id).length
    begun = []
    world.now += 33 * HOUR_MS
    const stop = startClocks(at.services)
    await expect.poll(runs).toBe(1)
    stop()
    expect(begun).toEqual([0])
  } finally {
    await close()
  }
})
