import type { DeviceInfo } from './runners.ts'

export const NO_DEVICE = 'Agents run on your own machine. Open the Quorvane desktop app there.'

export const NO_DESKTOP =
  'This needs the current Quorvane desktop app, and none is open. Open it on your own machine, then try again.'

/**
 * Why no agent can work on the device, as a sentence for the founder, or none. Whether an agent tool is installed and
 * signed in may change at any moment: the device finds that out when it begins.
 */
export function hindrance(device: DeviceInfo | undefined): string | null {
  if (!device) return NO_DEVICE
  return device.capabilities.includes('agent')
    ? null
    : `The Quorvane app on ${device.name} does not run agents yet. Update it.`
}
