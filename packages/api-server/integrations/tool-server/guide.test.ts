// What outside engineers begin with must work as it stands in the guide.
import { spawn } from 'node:child_process'
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { insightQuery, periodOf } from '@quorvane/operating-contracts'
import { expect, it } from 'vitest'
import { TOOL_SERVER } from '../../builds/setup-situation.ts'
import { founderAtWork } from '../../testing/founder-at-work.ts'
import { freePort } from '../../testing/free-port.ts'
import { askOnce } from './ask-once.ts'
import { CONTRACT, catalogOf } from './catalog.ts'
import { withToolServer } from './connect.ts'
import { METRICS, metricToolOf, readingsIn } from './metric-tools.ts'
import { conversationsIn, SUPPORT, supportToolsOf } from './support-tools.ts'

const guide = await readFile(join(import.meta.dirname, '../../../../docs/tool-server.md'), 'utf8')
const examples = (language: string) =>
  [...guide.matchAll(new RegExp(`\`\`\`${language}\\n(.*?)\`\`\``, 'gs'))].map(([, code]) => code!)
const tool = (name: string, _meta: Record<string, unknown>) => ({
  name,
  inputSchema: { type: 'object' as const },
  _meta,
})

it('finds no fault in the examples of the guide', () => {
  const [table, reading, page, statuses, contract, ...others] = examples('json').map(code => JSON.parse(code))
  expect(others).toEqual([])
  expect(metricToolOf([tool('read', { [METRICS]: { metrics: [table] } })])).toMatchObject({
    metrics: { metrics: [table] },
    faults: [],
  })
  const faults: unknown[] = []
  const answer = { generatedAt: '2026-01-05T09:00:00Z', readings: [reading] }
  expect(readingsIn(answer, [table.id], fault => faults.push(fault))?.readings).toMatchObject([reading])
  expect(conversationsIn(page)).toMatchObject({ page: { conversations: [{ id: '17' }] }, faults })
  expect(
    supportToolsOf([tool('list', { [SUPPORT]: { does: 'list' } }), tool('set', { [SUPPORT]: statuses })]),
  ).toMatchObject({ support: { setStatus: statuses }, faults })
  expect(catalogOf([tool('move', { [CONTRACT]: contract })])).toMatchObject({
    operations: [{ contract }],
    faults,
  })
  expect(faults).toEqual([])
})

it('finds no fault in what Builds are told of it', () => {
  const told = [...TOOL_SERVER.matchAll(/`(\{.*?\})`/g)].map(([, code]) => JSON.parse(code!))
  const [metrics, readings, support, page, ...others] = told
  expect(others).toEqual([])
  const offer = metricToolOf([tool('read', metrics)])
  expect(offer).toMatchObject({ metrics: { metrics: [{ id: 'bookings' }] }, faults: [] })
  const faults: unknown[] = []
  expect(readingsIn(readings, ['bookings'], fault => faults.push(fault))?.readings).toHaveLength(1)
  expect(supportToolsOf([tool('list', support)])).toMatchObject({ support: {}, faults })
  expect(conversationsIn(page)).toMatchObject({ page: { conversations: [{ id: '17' }] }, faults })
  expect(faults).toEqual([])
})

it('runs the server of the guide, and can use all that it offers', async () => {
  const [code] = examples('js')
  // Where it finds the installed packages, and no source that would have the application built again.
  const folder = await mkdtemp(join(import.meta.dirname, '../../../../node_modules/.guide-'))
  await writeFile(join(folder, 'server.mjs'), code!)
  const port = await freePort()
  const env = { ...process.env, PORT: String(port), TOKEN: 'secret' }
  const server = spawn(process.execPath, [join(folder, 'server.mjs')], { env, stdio: 'inherit' })
  const at = await founderAtWork({ clocks: false })
  try {
    const address = { workspaceId: at.workspace.id, url: `http://127.0.0.1:${port}/mcp`, token: 'secret' }
    const { id: connectionId, lastCheck } = await expect
      .poll(() => at.founder.saveCompanyMcpConnection(address).catch(() => null), { timeout: 60_000 })
      .not.toBeNull()
      .then(() => at.founder.saveCompanyMcpConnection(address))
    expect(lastCheck).toMatchObject({ capabilities: ['operations', 'support', 'metrics'], faults: [] })
    const own = { workspaceSlug: at.workspaceSlug }
    expect(await at.founder.syncCxConnection({ ...own, connectionId })).toMatchObject({ imported: 1 })
    const replied = await withToolServer(address, server => askOnce(server, 'grant_credit', {}, 'key'))
    expect(replied).toEqual({ reply: { status: 'applied' } })
    const period = periodOf({ from: '2026-01-01', to: '2026-01-07' }, 'UTC')
    const query = insightQuery.parse({ metricIds: ['visits'], period })
    const { result } = await at.founder.refreshInsights({ ...own, query, group: 'All' })
    expect(result.readings).toMatchObject([{ metricId: 'visits', value: 1250 }])
  } finally {
    server.kill()
    await at.close()
    await rm(folder, { recursive: true })
  }
})
