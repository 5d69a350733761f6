import { connectSampleDevice, sampleAgent } from '../sample/sample-agent.ts'
import { caller } from './fill-workspace.ts'
import { startTestServer } from './test-server.ts'

/** A server with one founder, a workspace, and a device whose agent says what the test wants. */
export async function founderAtWork(options: Parameters<typeof startTestServer>[0] = {}) {
  const server = await startTestServer(options)
  const { services } = server.server
  const founder = caller(services, 'ada@example.com')
  await connectSampleDevice(founder, null)
  const workspace = await founder.createWorkspace({ name: 'Harbour', timezone: 'UTC' })
  return {
    services,
    founder,
    agent: sampleAgent(founder),
    workspace,
    workspaceSlug: workspace.slug,
    close: () => server.close(),
  }
}
export type FounderAtWork = Awaited<ReturnType<typeof founderAtWork>>
