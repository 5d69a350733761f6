import type { ApiAccess, ApiClient } from './api-client.ts'
import type { DesktopRunnerOptions } from './runtime.ts'
import type { TakenTurn, TurnFailure } from './turns/take-turn.ts'
import type { AfterFormer } from './turns/turn-order.ts'

export type Outcome = { kind: 'completed'; result?: unknown } | TurnFailure

export interface WorkContext {
  options: DesktopRunnerOptions
  client: ApiClient
  access: ApiAccess
  /** Ends the work. */
  signal: AbortSignal
  /** Ends even the last words to the server. */
  silent: AbortSignal
  afterFormer: AfterFormer
  /** Hands over a turn that has begun, so that it hears its signals. */
  onTurn(turn: TakenTurn): void
}
