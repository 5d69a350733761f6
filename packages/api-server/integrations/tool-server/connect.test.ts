import { expect, it } from 'vitest'
import { startToolServer } from '../../testing/tool-server.ts'
import { withToolServer } from './connect.ts'

it('reads no more tools than anybody offers, also where all come at once', async () => {
  const tools = Array.from({ length: 501 }, (_, n) => ({
    name: `tool-${n}`,
    inputSchema: { type: 'object' as const },
  }))
  const desk = await startToolServer({ tools: () => tools, answer: async () => ({}) })
  const list = () => withToolServer(desk, server => server.tools())
  await expect(list()).rejects.toThrow('lists more tools than Quorvane reads')
  tools.pop()
  expect(await list()).toHaveLength(500)
  await desk.close()
})

it('tells a server in trouble from one that is none', async () => {
  const desk = await startToolServer({ tools: () => [], answer: async () => ({}) })
  const list = () => withToolServer(desk, server => server.tools())
  desk.faults.push({ on: 'POST', does: 503, times: 1 }, { on: 'POST', does: 404 })
  await expect(list()).rejects.toThrow('has trouble at the moment')
  await expect(list()).rejects.toThrow('does not speak')
  await desk.close()
})
