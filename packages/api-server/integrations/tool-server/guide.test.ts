// What outside engineers begin with must work as it stands in the guide.
import { spawn } from 'node:child_process'
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { insightQuery, operationReplySchema, periodOf } from '@quorvane/operating-contracts'
import { expect, it } from 'vitest'
import { founderAtWork } from '../../testing/founder-at-work.ts'
import { freePort } from '../../testing/free-port.ts'
import { answerOf } from './ask-once.ts'
import { withToolServer } from './connect.ts'
import { pageSchema } from './support-tools.ts'

it('runs the server of the guide, and can use all that it offers', async () => {
  const guide = await readFile(join(import.meta.dirname, '../../../../docs/tool-server.md'), 'utf8')
  const code = /```js\n(.*?)```/s.exec(guide)![1]!
  // Where it finds the installed packages, and no source that would have the application built again.
  const folder = await mkdtemp(join(import.meta.dirname, '../../../../node_modules/.guide-'))
  await writeFile(join(folder, 'server.mjs'), code)
  const port = await freePort()
  const env = { ...process.env, PORT: String(port), TOKEN: 'secret' }
  const server = spawn(process.execPath, [join(folder, 'server.mjs')], { env, stdio: 'inherit' })
  const at = await founderAtWork()
  try {
    const address = { workspaceId: at.workspace.id, url: `http://127.0.0.1:${port}/mcp`, token: 'secret' }
    const { lastCheck } = await expect
      .poll(() => at.founder.saveCompanyMcpConnection(address).catch(() => null), { timeout: 60_000 })
      .not.toBeNull()
      .then(() => at.founder.saveCompanyMcpConnection(address))
    expect(lastCheck).toMatchObject({ capabilities: ['operations', 'support', 'metrics'], faults: [] })
    const answers = await withToolServer(address, async server => {
      const ask = async (tool: string) => answerOf(await server.call(tool, {}, 'key'))
      return [await ask('list_conversations'), await ask('grant_credit')]
    })
    expect(pageSchema.parse(answers[0]).conversations).toHaveLength(1)
    expect(operationReplySchema.parse(answers[1])).toEqual({ status: 'applied' })
    const period = periodOf({ from: '2026-01-01', to: '2026-01-07' }, 'UTC')
    const query = insightQuery.parse({ metricIds: ['visits'], period })
    const own = { workspaceSlug: at.workspaceSlug }
    const { result } = await at.founder.refreshInsights({ ...own, query, group: 'All' })
    expect(result.readings).toMatchObject([{ metricId: 'visits', value: 1250 }])
  } finally {
    server.kill()
    await at.close()
    await rm(folder, { recursive: true })
  }
})
