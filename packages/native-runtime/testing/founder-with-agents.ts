// One founder, a real server, and this machine as the device that runs the real agent tools; only models are played.
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { vi } from 'vitest'
import { startTestServer } from '../../api-server/testing/test-server.ts'
import { startDevice } from './start-device.ts'
import { startTestAgents } from './test-agents.ts'

interface Surroundings {
  server?: Parameters<typeof startTestServer>[0]
  /** What the device can do besides taking turns. */
  device?: Parameters<typeof startDevice>[1]
}

export async function founderWithAgents(more: Surroundings = {}) {
  const agents = await startTestAgents()
  vi.stubEnv('PATH', agents.searchPath)
  vi.stubEnv('HOME', agents.home)
  const root = await mkdtemp(path.join(tmpdir(), 'quorvane-whole-'))
  const server = await startTestServer({ runnerGraceMs: 20_000, ...more.server })
  const founder = await server.founder('ada@example.com')
  const runner = startDevice({ apiUrl: server.address, sessionToken: founder.token, root }, more.device)
  return {
    agents,
    server,
    founder,
    runner,
    async close() {
      await runner.stop()
      await server.close()
      vi.unstubAllEnvs()
      await agents.close()
      await rm(root, { recursive: true, force: true })
    },
  }
}
export type FounderWithAgents = Awaited<ReturnType<typeof founderWithAgents>>

/** As long as a whole turn may take on a busy machine. */
export const eventually = <T>(look: () => Promise<T>) => vi.waitFor(look, { timeout: 60_000, interval: 50 })
