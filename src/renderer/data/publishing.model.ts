import type { JsonObject } from '@quorvane/api-server'
import { socialPlatformName } from '@quorvane/operating-contracts'
import { recordOf, textOf, wordsOf } from './loose.ts'

const AD_OPERATIONS = new Map([
  ['boost', 'Boost a post'],
  ['launch', 'Run an ad'],
  ['budget', 'Change an ad’s budget'],
  ['resume', 'Resume an ad'],
  ['pause', 'Pause an ad'],
])

export function adActionTitle(payload: JsonObject | null | undefined): string | null {
  const title = AD_OPERATIONS.get(textOf(recordOf(payload?.intent).op) ?? '')
  const platform = wordsOf(recordOf(payload?.labels).platform)
  if (!title) return null
  return platform ? `${title} on ${socialPlatformName(platform)}` : title
}
