// The sample company on a device with the real agent tools; only their model is played.
import { execFileSync } from 'node:child_process'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { vi } from 'vitest'
import { accountFor } from '../../packages/api-server/auth/sessions.ts'
import { SAMPLE_FOUNDER } from '../../packages/api-server/sample/sample-founder.ts'
import { startDevice } from '../../packages/native-runtime/testing/start-device.ts'
import { startTestAgents } from '../../packages/native-runtime/testing/test-agents.ts'
import { startSample } from './sample-window.ts'

export async function startSampleWithAgents() {
  const agents = await startTestAgents()
  // Git runs here while PATH is still the machine's own.
  execFileSync('git', ['init', '--quiet', agents.folder])
  // PATH and HOME are set before the server and the device start, so that both find the test
  // agents and their home.
  vi.stubEnv('PATH', agents.searchPath)
  vi.stubEnv('HOME', agents.home)
  const root = await mkdtemp(path.join(tmpdir(), 'quorvane-device-'))
  const sample = await startSample()
  const { store } = sample.server.server.services
  // Without a WHERE this reaches every workspace, and json_array makes a list of one folder, the
  // repository created above.
  store.write(() => store.run('UPDATE workspaces SET working_directories = json_array(?)', agents.folder))
  const runner = startDevice(
    { apiUrl: sample.server.address, sessionToken: await sample.server.signIn(SAMPLE_FOUNDER), root },
    {
      agents: {
        accountId: accountFor(store, SAMPLE_FOUNDER).id,
        rootForWorkspace: async id => path.join(root, id),
      },
    },
  )
  return {
    ...sample,
    agents,
    // Standing after the spread, this close replaces the sample's. The device stops while its
    // server still answers, and its folder is removed last, when nothing works in it any more.
    async close() {
      await runner.stop()
      await sample.close()
      vi.unstubAllEnvs()
      await agents.close()
      await rm(root, { recursive: true, force: true })
    },
  }
}
export type SampleWithAgents = Awaited<ReturnType<typeof startSampleWithAgents>>
