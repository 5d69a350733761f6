import { bytesAsRead, emptySalesLead, LONGEST_ANSWER } from '@quorvane/operating-contracts'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { calls } from '../sample/sample-agent.ts'
import { type FounderAtWork, founderAtWork } from '../testing/founder-at-work.ts'
import { readPages } from '../testing/read-pages.ts'

let at: FounderAtWork
let sessionId: string
beforeAll(async () => {
  at = await founderAtWork()
  const { workspaceSlug, founder } = at
  sessionId = (await founder.startMission({ workspaceSlug, objective: 'Sail' })).sessionId
})
afterAll(() => at.close())

async function read(tool: string, input: object) {
  const { pages, whole } = await readPages(at.agent, sessionId, tool, input)
  expect(pages.length).toBeGreaterThan(1)
  for (const page of pages) expect(bytesAsRead(page)).toBeLessThanOrEqual(LONGEST_ANSWER)
  return whole
}

it.each([
  ['English', 'The hull is dry.\n'],
  ['Russian', 'Корпус сух и проверен.\n'],
  ['emoji', '🚢'],
  ['code', '{"path":"a\\\\b","text":"\\"quoted\\""}\n'],
])('hands out a long document in %s whole, in pages that arrive', async (_, line) => {
  const content = line.repeat(Math.ceil(90_000 / line.length))
  const [saved] = await at.agent.reports(sessionId, calls('save_document', { title: 'Log', content }))
  const { artifactId } = saved as { artifactId: string }
  expect((await read('read_document', { artifactId })) === content).toBe(true)
})

it('lets nobody save a long document anew of which they read a part', async () => {
  const use = async (tool: string, input: Record<string, unknown>) =>
    (await at.agent.reports(sessionId, calls(tool, input)))[0] as {
      artifactId: string
      versionId: string
      content: string
      nextOffset?: number
    }
  const content = 'The hull is dry.\n'.repeat(3000)
  const { artifactId, versionId: written } = await use('save_document', { title: 'Log', content })
  const page = await use('read_document', { artifactId })
  const save = (versionId: string) =>
    use('save_document', { title: 'Log', artifactId, versionId, content: 'x' })
  await expect(save(page.versionId)).rejects.toThrow('holds words that you don’t start from')
  expect(await use('read_document', { artifactId, offset: page.nextOffset })).toMatchObject({
    versionId: written,
  })
})

it('hands out any other long answer as pages of its JSON', async () => {
  const { founder, workspaceSlug } = at
  const notes = Array(1500).fill('Они спрашивают о причале.').join(' ')
  const document = { ...emptySalesLead('2026-01-05T09:00:00.000Z', '2026-01-05'), title: 'Marina', notes }
  const { id: recordId } = await founder.saveSalesRecord({ workspaceSlug, document, requestId: 'r' })
  expect(JSON.parse(await read('read_sales', { recordId })).notes === notes).toBe(true)
})
