import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { pathToFileURL } from 'node:url'
import type { DesktopPlatform } from '@quorvane/desktop-platform'
import type { DesktopRunnerOptions, RuntimeProbe } from '@quorvane/native-runtime'
import * as nativeRuntime from '@quorvane/native-runtime'
import { afterAll } from 'vitest'
import type { NativeRuntime } from '../runner/native-runtime.ts'
import { launch } from '../start/launch.ts'
import { ADA, BEN, CODE, type FakeAccount, fakeApi } from './fake-api.ts'
import { fakePlatform } from './fake-platform.ts'

const folders: string[] = []
afterAll(() => {
  for (const folder of folders.splice(0)) rmSync(folder, { recursive: true, force: true })
})

export function temporaryFolder() {
  const folder = mkdtempSync(path.join(tmpdir(), 'quorvane-test-'))
  folders.push(folder)
  return folder
}

/** The built application's folder, as far as the main process looks at it. */
function installed() {
  const folder = temporaryFolder()
  for (const file of ['preload/bridge.js', 'renderer/index.html', 'resources/icon.png']) {
    mkdirSync(path.dirname(path.join(folder, file)), { recursive: true })
    writeFileSync(path.join(folder, file), file)
  }
  return pathToFileURL(path.join(folder, 'main/main.js')).href
}

export function fakeRuntime() {
  const runners: { options: DesktopRunnerOptions; stopped: boolean; busy: boolean }[] = []
  const operations: string[] = []
  const stopping = { answer: async () => {} }
  const runtime: NativeRuntime = {
    ...nativeRuntime,
    setDeepSeekKeyReader: () => {},
    startDesktopRunner(options) {
      const runner = { options, stopped: false, busy: false }
      runners.push(runner)
      return {
        async stop() {
          await stopping.answer()
          runner.stopped = true
        },
        isBusy: () => runner.busy,
        isAtWork: () => runner.busy,
      }
    },
    staleFolderNotice: (root, folder) => `${root} ${folder}`,
    runFilesystemOperation: async (root, workspaceId, operation) => {
      operations.push(`${operation} ${workspaceId}`)
      return root
    },
    probeNativeRuntime: async (engine): Promise<RuntimeProbe> => ({
      engine,
      state: 'missing',
      detail: 'none',
    }),
  }
  return { runtime, runners, operations, stopping, running: () => runners.filter(runner => !runner.stopped) }
}

/** The whole application over a desktop, a server and a runtime in memory. */
export async function startApplication({
  userData = temporaryFolder(),
  packaged = false,
  switches = {},
  environment = {},
  hasWindow = true,
  accounts = [ADA, BEN],
  now = Date.now,
  loadPage,
  offscreen,
}: {
  userData?: string
  packaged?: boolean
  switches?: Record<string, string>
  environment?: Record<string, string>
  hasWindow?: boolean
  accounts?: FakeAccount[]
  now?: () => number
  loadPage?: (platform: DesktopPlatform) => Promise<void>
  /** A real browser's, for what renders. */
  offscreen?: DesktopPlatform['offscreen']
} = {}) {
  const desktop = fakePlatform({ userData, packaged, switches, loadPage })
  if (offscreen) desktop.platform.offscreen = offscreen
  const api = fakeApi(...accounts)
  const runner = fakeRuntime()
  await launch({
    platform: desktop.platform,
    hasWindow,
    loadConnections: async () => ({
      runtime: runner.runtime,
      apiFetch: api.fetch,
      runnerFetch: (input, init) => api.fetch(new Request(input as string, init)),
    }),
    fetch: api.fetch,
    environment,
    console: { ...console },
    mainScript: installed(),
    now,
    randomId: () => 'b7e6ee3c-3e51-4c3c-9d0e-6f1f7f0f4a11',
  })
  return {
    ...desktop,
    userData,
    api,
    runner,
    /** A call of the page through the application's scheme. */
    request: (path: string, method = 'GET') =>
      desktop.schemes.get('quorvane-app')!({
        url: `quorvane-app://app${path}`,
        method,
        initiator: 'quorvane-app://app',
        headers: new Headers(),
        body: null,
        signal: new AbortController().signal,
      }),
    signIn: (account: FakeAccount) => desktop.invoke('auth:verifyOtp', account.email, CODE),
  }
}
