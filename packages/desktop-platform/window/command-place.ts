import type { DevToolsSession } from '../browser/devtools.ts'
import type { RunningEngine } from '../browser/engine.ts'

export interface CommandPlace extends RunningEngine {
  targetId: string
  devtools: DevToolsSession
}
