import { type AdCeiling, money } from '@quorvane/operating-contracts'
import type { Tone } from '../lib/tone.ts'

interface AdStatus {
  label: string
  tone: Tone
}

const AD_STATUS = new Map<string, AdStatus>([
  ['awaiting_approval', { label: 'Awaiting approval', tone: 'amb' }],
  ['approved', { label: 'Approved', tone: 'dim' }],
  ['creating', { label: 'Creating', tone: 'dim' }],
  ['active', { label: 'Active', tone: 'ok' }],
  ['paused', { label: 'Paused', tone: 'dim' }],
  ['mismatch', { label: 'Not as approved', tone: 'crit' }],
  ['failed', { label: 'Failed', tone: 'crit' }],
  ['cancelled', { label: 'Cancelled', tone: 'dim' }],
])

/** An ad's status in words, whether it is ours or a network's own. */
export function adStatus(status: string): AdStatus {
  const known = status.toLowerCase()
  const words = known.replaceAll('_', ' ')
  return AD_STATUS.get(known) ?? { label: words.charAt(0).toUpperCase() + words.slice(1), tone: 'dim' }
}

/** A month's ceiling as it is shown: what it is, and where it went. */
export const ceilingParts = (ceiling: AdCeiling) =>
  [
    ['Ceiling', ceiling.ceilingCents],
    ['Spent', ceiling.spentCents],
    ['Approved ads can still spend', ceiling.committedCents],
    ['Left', ceiling.leftCents],
  ].map(([label, cents]) => ({ label: label as string, amount: money(cents as number, ceiling.currency) }))
