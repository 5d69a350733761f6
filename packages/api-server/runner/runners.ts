// What the domains ask of the devices on which agents work.
import type { ConversationRow } from '../conversations/conversation.ts'
import type { Engine } from '../records.ts'
import type { EngineProbe, RunnerItem, RunnerSignal, RunnerWork } from './records.ts'

export interface DeviceInfo {
  deviceId: string
  name: string
  kind: 'cloud' | 'desktop'
  appVersion: string
  capabilities: string[]
  probes: { [engine in Engine]?: EngineProbe }
  /** When it looked. */
  probedAt: Date
}

/** Where a conversation's agent works. */
export type Home = Pick<ConversationRow, 'device' | 'agent_session_device'> & {
  /** It can go on only on the device where it was. */
  isBound?: boolean
}

export interface InHand {
  /** Executions that the device still works on from before a lost connection. */
  running: string[]
  /** Prompts that it still waits for. */
  asking: string[]
}

export interface QuestionOptions {
  home?: Home
  /** A capability that not every device has. */
  needs?: string
  timeout?: number
}

export type Outcome = { kind: 'completed'; result?: unknown } | { kind: 'failed'; message: string }

export interface Runners {
  /** After a start: what waited goes on waiting, what a device had in hand is given up unless it comes back. */
  recover(): void
  /**
   * Who gets new work: the device that remembers the conversation, else, unless it is bound to that one, the newest of
   * its kind, else the newest. One without capabilities only finishes what it has in hand.
   */
  deviceOf(accountId: string, home?: Home): DeviceInfo | undefined
  /** Until a device is there, or would be if one were only just connecting. */
  arrival(accountId: string): Promise<void>
  /** One device while it is connected. */
  connected(accountId: string, deviceId: string): DeviceInfo | undefined
  /** What one device hears for as long as it stays connected. */
  connect(accountId: string, info: DeviceInfo, has: InHand, signal: AbortSignal): AsyncGenerator<RunnerItem>
  /** Asks a device one question and waits for its answer. */
  ask(
    accountId: string,
    question: (executionId: string) => RunnerWork,
    options?: QuestionOptions,
  ): Promise<unknown>
  /** Takes the answer to a question; false when nothing waits for it. */
  answer(accountId: string, executionId: string, outcome: Outcome): boolean
  /** Remembers which device took the work, since only that one hears its signals. */
  claimed(accountId: string, deviceId: string, executionId: string): void
  /**
   * That device has it in hand no more; where none is named, the one that hears its signals. One without a network goes
   * on with what rested only after a while.
   */
  ended(accountId: string, executionId: string, deviceId?: string, isOffline?: boolean): void
  /** A device that is away hears it when it comes back. */
  signal(accountId: string, signal: RunnerSignal): void
  /** Lets devices go of work that has ended here. */
  cancel(accountId: string, executionIds: string[]): void
  /** After this nothing reads the records any more. */
  close(): void
}
