// What may be asked of an ad, for whoever writes, checks, approves or runs it.
import { z } from 'zod'

export const AD_GOALS = {
  engagement: 'Engagement',
  traffic: 'Traffic',
  awareness: 'Awareness',
  video_views: 'Video views',
} as const
export type AdGoal = keyof typeof AD_GOALS

export const AD_CALLS_TO_ACTION = {
  LEARN_MORE: 'Learn more',
  SIGN_UP: 'Sign up',
  SHOP_NOW: 'Shop now',
  BOOK_TRAVEL: 'Book',
  CONTACT_US: 'Contact us',
  DOWNLOAD: 'Download',
} as const
export type AdCallToAction = keyof typeof AD_CALLS_TO_ACTION

const keysOf = <Key extends string>(labels: Record<Key, string>) =>
  z.enum(Object.keys(labels) as [Key, ...Key[]])
/** An id of the network's. */
const outside = z.string().min(1).max(200).meta({ record: [] })
const record = (place: string) => z.string().meta({ record: [place] })
const cents = z.int().min(1, 'Set a daily budget.').max(1e10)
const instant = z.iso.datetime()

const reach = z.object({
  kind: z.literal('reach'),
  countries: z
    .array(
      z
        .string()
        .regex(/^[A-Z]{2}$/)
        // What the British write; networks know the code alone.
        .overwrite(code => (code === 'UK' ? 'GB' : code))
        .meta({ examples: ['US'] }),
    )
    .min(1, 'Name at least one country.')
    .max(250),
  ageMin: z.int().min(13).max(65),
  ageMax: z.int().min(13).max(65),
})
const saved = z.object({ kind: z.literal('saved'), audienceId: outside, name: z.string().max(200) })
export const adAudienceSchema = z.discriminatedUnion('kind', [reach, saved])
export type AdAudience = z.output<typeof adAudienceSchema>

const placed = { accountId: outside, adAccountId: outside, dailyBudgetCents: cents, endsAt: instant }

export const adDraftSchema = z.discriminatedUnion('op', [
  z.object({
    op: z.literal('launch'),
    ...placed,
    headline: z.string().trim().min(1, 'Write a headline.').max(80),
    body: z.string().trim().min(1, 'Write the ad’s text.').max(600),
    linkUrl: z
      .url({ protocol: /^https?$/, error: 'Give the ad a link that begins with https://.' })
      .max(2000)
      .meta({ examples: ['https://example.com/'] }),
    callToAction: keysOf(AD_CALLS_TO_ACTION),
    mediaId: record('media.id'),
    audience: adAudienceSchema,
    missionId: record('conversations.id').nullable(),
  }),
  z.object({
    op: z.literal('boost'),
    ...placed,
    postId: record('social_posts.id'),
    goal: keysOf(AD_GOALS),
    audience: reach,
  }),
  z.object({ op: z.literal('budget'), adId: record('ads.id'), dailyBudgetCents: cents }),
  z.object({ op: z.literal('resume'), adId: record('ads.id') }),
])
export type AdDraft = z.output<typeof adDraftSchema>
export type LaunchDraft = Extract<AdDraft, { op: 'launch' }>
