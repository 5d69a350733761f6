import path from 'node:path'
import type { StartTurn } from '../engines/engine.ts'
import { startDesktopRunner } from '../runner.ts'
import type { DesktopRunnerOptions } from '../runtime.ts'

interface TestDeviceOptions {
  apiUrl: string
  sessionToken: string
  /** Holds the folders of all workspaces. */
  root: string
  /** Runs the real agent tools when left out. */
  startTurn?: StartTurn
}

/** This device as an account's runner that takes turns and does nothing else. */
export const startDevice = (
  { apiUrl, sessionToken, root, startTurn }: TestDeviceOptions,
  more: Partial<DesktopRunnerOptions> = {},
) =>
  startDesktopRunner({
    apiUrl,
    sessionToken,
    deviceId: 'device-1',
    appVersion: '0.1.0',
    capabilities: [],
    onOperation: async () => null,
    turnNotice: async () => null,
    studio: async function* () {},
    onStatus: () => {},
    agents: { accountId: 'ada', rootForWorkspace: async id => path.join(root, id), startTurn },
    ...more,
  })
