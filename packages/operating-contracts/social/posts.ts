// What a social post is, for whoever writes, checks, approves or publishes one.
import { z } from 'zod'

export const SOCIAL_PLATFORM_NAMES = {
  instagram: 'Instagram',
  tiktok: 'TikTok',
  x: 'X',
  linkedin: 'LinkedIn',
  facebook: 'Facebook',
} as const
export type SocialPlatform = keyof typeof SOCIAL_PLATFORM_NAMES

export const isSocialPlatform = (word: string): word is SocialPlatform =>
  Object.hasOwn(SOCIAL_PLATFORM_NAMES, word)

export const socialPlatformName = (word: string): string =>
  isSocialPlatform(word) ? SOCIAL_PLATFORM_NAMES[word] : word

export const platformNames = (destinations: readonly { platform: string }[]): string =>
  [...new Set(destinations.map(({ platform }) => socialPlatformName(platform)))].filter(Boolean).join(', ')

/** A network account to which the company publishes. */
const socialAccountSchema = z.object({
  id: z.string().min(1).max(200),
  label: z.string().min(1).max(200),
  platform: z.string().min(1).max(40),
  /** "active" while it is connected at the network. */
  status: z.string().max(40).default('active'),
  /** "available" while posts can be published to it. */
  publishing: z.string().max(40).default('available'),
  /** The network's own words for who may see a post, such as "SELF_ONLY". */
  privacyLevels: z.array(z.string().max(60)).max(20).default([]),
})
export type SocialAccount = z.output<typeof socialAccountSchema>

export const isPublishable = ({ status, publishing }: SocialAccount) =>
  status === 'active' && publishing === 'available'

export const postSettingsSchema = z.record(z.string().max(60), z.union([z.boolean(), z.string().max(100)]))
/** A network's own choices for one post, such as who may see it. */
export type PostSettings = z.output<typeof postSettingsSchema>

export const postTimeSchema = z.discriminatedUnion('kind', [
  z.object({ kind: z.literal('on_approval') }),
  z.object({
    kind: z.literal('at'),
    /** With the offset that the zone has at that moment. */
    at: z.iso.datetime({ offset: true }),
    timezone: z.string().min(1).max(100),
  }),
])
export type PostTime = z.output<typeof postTimeSchema>

export const postIntentSchema = z.object({
  text: z.string(),
  media: z.array(z.object({ mediaId: z.string(), kind: z.enum(['image', 'video']) })),
  destinations: z
    .array(
      z.object({
        accountId: z.string(),
        platform: z.string(),
        /** The very words that this account posts. */
        caption: z.string().nullable(),
        settings: postSettingsSchema,
      }),
    )
    .min(1),
  time: postTimeSchema,
})
export type PostIntent = z.output<typeof postIntentSchema>

export function defaultPostSettings({
  platform,
  privacyLevels,
}: Pick<SocialAccount, 'platform' | 'privacyLevels'>): PostSettings {
  switch (platform) {
    case 'instagram':
      return { isAiGenerated: false, shareToFeed: true }
    case 'tiktok':
      return {
        privacyLevel: privacyLevels.includes('SELF_ONLY') ? 'SELF_ONLY' : (privacyLevels[0] ?? ''),
        allowComment: true,
        allowDuet: false,
        allowStitch: false,
        isAiGenerated: false,
        contentPreviewConfirmed: false,
        expressConsentGiven: false,
      }
    default:
      return {}
  }
}

/**
 * Some accounts publish to everyone alone. That is never changed behind the founder's back: it is said before.
 */
export function privacyIssue(
  { platform, privacyLevels }: Pick<SocialAccount, 'platform' | 'privacyLevels'>,
  { privacyLevel }: PostSettings,
): string | null {
  if (platform !== 'tiktok' || privacyLevels.includes(String(privacyLevel))) return null
  return 'Choose who may see this post on TikTok.'
}

/** What a network won't publish, said before anyone writes for it. */
export function postLimit({ platform, privacyLevels }: Pick<SocialAccount, 'platform' | 'privacyLevels'>) {
  switch (platform) {
    case 'instagram':
      return 'Takes no post without an image or a video.'
    case 'tiktok':
      return privacyLevels.length === 1
        ? 'Takes no post without an image or a video, and shows this account’s posts to everyone.'
        : 'Takes no post without an image or a video.'
    case 'x':
      return 'Takes 280 characters, unless the account pays for more.'
    default:
      return null
  }
}

const POST_MAX = 3000
/** What every network takes, but for X. */
export const SHORTEST_POST_LIMIT = 2200
const MAX_IMAGES = 10
/** They take shorter captions, and nothing without a picture. */
const SHORT = ['instagram', 'tiktok']

export interface WrittenPost {
  text: string
  media: readonly { kind: 'image' | 'video' }[]
  destinations: readonly { platform: string; caption: string | null; settings: PostSettings }[]
}

/** An account's own caption where it has one, else the text that all share. */
export const effectiveCaption = (text: string, caption: string | null) => (caption?.trim() ? caption : text)

/** Why a post can't be proposed yet; nothing when it can. */
export function postIssues({ text, media, destinations }: WrittenPost): string[] {
  if (!destinations.length) return ['Choose an account.']
  const captions = destinations.map(({ platform, caption }) => ({
    isShort: SHORT.includes(platform),
    caption: effectiveCaption(text, caption),
  }))
  const isMixed = media.length > 1 && media.some(({ kind }) => kind === 'video')
  const faults: [boolean, string][] = [
    [isMixed, 'Attach images or one video, not both.'],
    [!isMixed && media.length > MAX_IMAGES, 'Attach at most ten images.'],
    [!media.length && captions.some(one => one.isShort), 'Instagram and TikTok need an image or a video.'],
    [!media.length && captions.some(one => !one.caption.trim()), 'Write something or attach media.'],
  ]
  const isTooLong = captions.some(one => one.caption.length > POST_MAX)
  faults.push(
    [isTooLong, 'A post holds 3,000 characters.'],
    [
      !isTooLong && captions.some(one => one.isShort && one.caption.length > SHORTEST_POST_LIMIT),
      'Instagram and TikTok captions hold 2,200 characters.',
    ],
    [
      destinations.some(
        ({ platform, settings }) =>
          platform === 'tiktok' &&
          !(settings.contentPreviewConfirmed === true && settings.expressConsentGiven === true),
      ),
      'Confirm the TikTok preview and consent.',
    ],
  )
  return faults.flatMap(([holds, message]) => (holds ? [message] : []))
}

/** "Oct 3, 9:05 AM (Europe/Berlin)" */
export function zonedDateTime(instant: string, timeZone: string): string {
  const day = { month: 'short', day: 'numeric' } as const
  const time = { hour: 'numeric', minute: '2-digit', hour12: true } as const
  const written = new Intl.DateTimeFormat('en-US', { ...day, ...time, timeZone }).format(new Date(instant))
  // Newer systems part "9:05" and "AM" by a narrow space.
  return `${written.replace(/\u202f/g, ' ')} (${timeZone})`
}
