import type { ProgramSnapshot } from '@quorvane/api-server'
import { socialPlatformName } from '@quorvane/operating-contracts'
import { grouped } from '../../../lib/counted.ts'

/** "LinkedIn · Tidewater" */
export const accountName = ({ platform, accountLabel }: Pick<ProgramSnapshot, 'platform' | 'accountLabel'>) =>
  `${socialPlatformName(platform)} · ${accountLabel}`

/** Counts have no unit: their label says what was counted. */
export const metricValue = (value: number | null, unit: string): string =>
  value === null ? 'Unavailable' : `${grouped(value)} ${unit}`.trim()
