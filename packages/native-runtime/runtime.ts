// What the main process asks of the device runner's component.
import type { VideoDocument } from '@quorvane/operating-contracts'
import type { EngineName, StartTurn } from './engines/engine.ts'

export interface RuntimeProbe {
  engine: EngineName
  state: 'ready' | 'missing' | 'signed-out' | 'outdated' | 'broken'
  version?: string
  path?: string
  detail: string
}

export type RunnerStatus = 'connecting' | 'connected' | 'update_required' | 'disconnected'

export interface DesktopRunnerOptions {
  apiUrl: string
  /** The road to the API server; the platform's own when left out. */
  fetch?: typeof fetch
  sessionToken: string
  deviceId: string
  appVersion: string
  capabilities: string[]
  onOperation(operation: string, payload: unknown, scope: { workspaceId: string }): Promise<unknown>
  turnNotice(turn: { workspaceId: string; request: { workingDirectory?: string } }): Promise<string | null>
  studio(
    job: DesignJob,
    context: { executionId: string; signal: AbortSignal },
  ): AsyncIterable<TerminatedEvent>
  /** Lets the device render films and look at them. */
  films?: FilmStudio
  /** Lets the device run agents. */
  agents?: AgentOptions
  onStatus(status: RunnerStatus, detail?: string): void
}

export interface FilmMeans {
  /** Opens one of the founder's files. */
  read(mediaId: string): Promise<{ body: ReadableStream; type: string }>
  signal: AbortSignal
}

export interface FilmStudio {
  render(document: VideoDocument, means: FilmMeans): Promise<Blob>
  /** Pictures of one of the founder's films, as far as the server wants to know them. */
  stills(mediaId: string, atSeconds: number[], means: FilmMeans): Promise<unknown>
}

export interface AgentOptions {
  accountId: string
  /** The workspace's own folder on this device. */
  rootForWorkspace(workspaceId: string): Promise<string>
  /** Quorvane's own data on this device, which no agent reads. */
  privateFolders?: readonly string[]
  /** Runs the founder's own agent tools when left out. */
  startTurn?: StartTurn
}

export interface DesktopRunner {
  stop(): Promise<void>
  isBusy(): boolean
  /** False while all that it has in hand waits for the founder. */
  isAtWork(): boolean
}

export interface DesignJob {
  workspaceSlug: string
  jobId: string
}

export interface TerminatedEvent {
  type: 'terminated'
  outcome: { kind: 'completed' } | { kind: 'failed'; message: string }
}

/** The account's saved key or none; fails for any account but the signed-in one. */
export type DeepSeekKeyReader = (accountId: string) => Promise<string | null>
