import { chooseModel } from '../engine-models.ts'
import type { DeviceInfo } from './runners.ts'

export const TOOLS = ['claude', 'codex', 'deepseek'] as const

/** For work of which nobody chose who does it: the first agent tool that is ready there, with its usual model. */
export function readyTool(probes: DeviceInfo['probes'] | undefined) {
  const engine = TOOLS.find(engine => probes?.[engine]?.state === 'ready')
  return engine ? chooseModel(engine) : null
}
