import type { DesktopPlatform } from '@quorvane/desktop-platform'
import type { FileLog } from '../diagnostics/file-log.ts'
import type { NativeRuntime } from '../runner/native-runtime.ts'
import type { DesktopGate } from '../security/gate.ts'
import type { KeptFor } from '../storage/kept-for.ts'
import type { ApiFetch } from '../transport/api-fetch.ts'
import type { ClientRequestSettings } from '../transport/client-request.ts'
import type { DesktopAssetPaths } from './launch-settings.ts'

export type Desktop = Omit<DesktopPlatform, 'bridge'>

/** What takes a while to load, and is not needed before the platform is ready. */
export interface Connections {
  runtime: NativeRuntime
  /** API calls, which declare the application's origin. */
  apiFetch: ApiFetch
  runnerFetch: typeof fetch
}

/** Everything the application takes from outside, so that a test can start it whole. */
export interface Surroundings {
  platform: DesktopPlatform
  /** Without one the application works for whoever signed in to the server of this machine in a browser. */
  hasWindow: boolean
  loadConnections(): Promise<Connections>
  /** What goes elsewhere than to the API server. */
  fetch: (request: Request) => Promise<Response>
  environment: NodeJS.ProcessEnv
  /** Mirrored into the log file. */
  console: Console
  mainScript: string
  now(): number
  randomId(): string
}

/** What is settled before the platform is ready, and never changes afterwards. */
export interface Settings extends Omit<Surroundings, 'platform' | 'loadConnections'> {
  /** The platform without its bridge: pages reach the main process through the gate alone. */
  desktop: Desktop
  gate: DesktopGate
  isDev: boolean
  apiOrigin: string
  /** Whose data the application keeps. */
  keptFor: KeptFor
  /** What the main process's own API calls say about this application. */
  request: ClientRequestSettings
  assets: DesktopAssetPaths
  smokeDirectory: string
  fileLog: FileLog | null
  /** Given by the development tooling; none when the renderer is served from its built files. */
  developmentRenderer: string | null
}

export type Launch = Settings & Connections
