// What every adapter is given and answers. `startTurn` makes the place ready before and clears it away after.
import type { Environment } from '../environment.ts'
import type { ToolServer } from '../tools/tool-server.ts'
import type { AgentEnd, AgentEvent, AgentMessage, AgentTurn } from './engine.ts'
import type { AskFounder } from './founder.ts'
import type { TurnProcesses } from './processes.ts'

export interface PreparedTurn extends AgentTurn {
  cli: string
  environment: Environment
  toolServer: ToolServer
  processes: TurnProcesses
  /** Where the tool's programs may leave what they need while they run. */
  temporary: string
  /** Where its folder's history lies, when elsewhere. */
  history: string | null
  /** Where the founder has set how git works for them, links and all. */
  foundersGitFiles: string[]
  /** What it may not even read. */
  closed: string[]
  /** Any command could start a program that a repository names, or read what is closed. */
  asksForCommands: boolean
  /** What in the folder decides which programs git starts later: the agent reads it and no more. */
  untouchable: string[]
}

export interface EngineHost {
  emit(event: AgentEvent): void
  ask: AskFounder
}

export interface EngineRun {
  /** Once the tool has nothing more to say. */
  ended: Promise<AgentEnd>
  steer(message: AgentMessage): Promise<boolean>
  /** Asks the tool to stop, so that its session knows of it. */
  interrupt(): Promise<void>
  /** Once all processes are gone. */
  tidy?(): Promise<void>
}

export type RunEngine = (turn: PreparedTurn, host: EngineHost) => EngineRun

export const serverName = 'quorvane'
