import type { Engine } from '../records.ts'
import type { DeviceInfo } from './devices.ts'

export const NO_DEVICE =
  'Agents run on your own machine. Open the Quorvane desktop app there, then send again.'

const INSTALL: Record<Engine, string> = {
  claude: 'Install Claude Code on this machine and sign in to it, then send again.',
  codex: 'Install Codex on this machine and sign in to it, then send again.',
  deepseek: 'Add your DeepSeek API key in Settings → Agents, then send again.',
}

/** Why the device cannot do this work, as a sentence for the founder, or none. */
export function hindrance(device: DeviceInfo | undefined, capability: string, engine: Engine): string | null {
  if (!device) return NO_DEVICE
  const probe = device.probes[engine]
  if (probe?.state !== 'ready') return probe?.detail ?? INSTALL[engine]
  if (!device.capabilities.includes(capability))
    return `The Quorvane app on ${device.name} does not run agent turns yet.`
  return null
}
