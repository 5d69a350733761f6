import { TRPCClientError } from '@trpc/client'

export type Device = 'cloud' | 'desktop'

const OFFERS = new Map<unknown, Device>([
  ['SESSION_CAN_CONTINUE_IN_CLOUD', 'cloud'],
  ['SESSION_CAN_CONTINUE_ON_MAC', 'desktop'],
])

export const SWITCH_LABEL: Record<Device, string> = {
  cloud: 'Continue in the cloud',
  desktop: 'Continue on this Mac',
}

/** The other device on which a refused message could go on, with the server's own question. */
export function switchOffer(error: unknown): { device: Device; message: string } | null {
  if (!(error instanceof TRPCClientError)) return null
  const device = OFFERS.get((error.data as { reason?: unknown } | null)?.reason)
  return device ? { device, message: error.message || 'Continue?' } : null
}
