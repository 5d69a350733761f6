import type { JsonObject } from '@quorvane/api-server'
import { listOf, recordOf, textOf, wordsOf } from './loose.ts'

const PLATFORMS = new Map([
  ['instagram', 'Instagram'],
  ['tiktok', 'TikTok'],
  ['x', 'X'],
  ['linkedin', 'LinkedIn'],
  ['facebook', 'Facebook'],
])

export const socialPlatformName = (platform: string) => PLATFORMS.get(platform) ?? platform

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

export function socialPostTitle(payload: JsonObject): string {
  const names = listOf(recordOf(payload.intent).destinations).map(destination =>
    socialPlatformName(textOf(recordOf(destination).platform) ?? ''),
  )
  return `Post to ${[...new Set(names)].filter(Boolean).join(', ') || 'social'}`
}
