// A post while it is written: the checks before it is proposed, and the times at which it can go out.
import type { OpenCreativeRun, SocialPost } from '@quorvane/api-server'
import type { SocialAccount } from '@quorvane/operating-contracts'
import {
  addDays,
  dayIn,
  defaultPostSettings,
  offsetAt,
  type PostSettings,
  postIssues,
  weekdayLabel,
  zonedInstant,
} from '@quorvane/operating-contracts'
import type { ApiInputs } from '../../lib/api.ts'
import { QUARTER_HOURS } from '../../lib/clock.ts'

export interface PostDraft {
  text: string
  media: { mediaId: string; kind: 'image' | 'video' }[]
  /** By account: one is chosen exactly when it stands here. */
  destinations: Record<string, { caption: string | null; settings: PostSettings }>
  /** The final cut that it was made from; then nothing else can be picked. */
  renderId: string | null
  /** The words that came with it: they follow it until the founder changes them. */
  cutText?: string
  /** What a model made is said to be so wherever a network asks. */
  isGenerated?: boolean
  missionId: string | null
  time: { kind: 'on_approval' } | { kind: 'at'; day: string; time: string }
}

export const EMPTY_DRAFT: PostDraft = {
  text: '',
  media: [],
  destinations: {},
  renderId: null,
  missionId: null,
  time: { kind: 'on_approval' },
}

/** A post of the film that a production ended with, to where its program publishes; none while it has no usable one. */
export function draftFromRun(
  {
    renders,
    selectedRenderId,
    brief,
    postText,
    missionId,
    isGenerated,
  }: Pick<
    OpenCreativeRun,
    'renders' | 'selectedRenderId' | 'brief' | 'postText' | 'missionId' | 'isGenerated'
  >,
  program: readonly { accountId: string }[] = [],
  accounts: readonly SocialAccount[] = [],
): PostDraft | null {
  const cut = renders.find(({ id, status }) => id === selectedRenderId && status === 'ready')
  if (!cut?.mediaId) return null
  const text = postText ?? brief.message
  const draft: PostDraft = {
    ...EMPTY_DRAFT,
    text,
    cutText: text,
    media: [{ mediaId: cut.mediaId, kind: 'video' }],
    renderId: cut.id,
    isGenerated,
    missionId,
  }
  return accounts
    .filter(({ id }) => program.some(({ accountId }) => accountId === id))
    .reduce((filled, account) => withAccount(filled, account, true), draft)
}

/** Given for one post alone. */
const CONSENTS = ['contentPreviewConfirmed', 'expressConsentGiven']

interface EarlierPost extends Pick<SocialPost, 'intent' | 'missionId' | 'scheduledAt'> {
  /** The same with its film as that was corrected since it was approved. */
  corrected?: SocialPost['intent']
}

/** What an earlier post said, with its film as it is by now; at its time, too, while that is ahead. */
export function draftFromPost(
  { intent, corrected, missionId, scheduledAt }: EarlierPost,
  now: number,
  zone: string,
): PostDraft {
  const { text, media, destinations } = corrected ?? intent
  const again = destinations.map(({ accountId, caption, settings }) => {
    const kept = Object.entries(settings).map(([name, value]) => [name, !CONSENTS.includes(name) && value])
    return [accountId, { caption: caption === text ? null : caption, settings: Object.fromEntries(kept) }]
  })
  const at = scheduledAt ? Date.parse(scheduledAt) : 0
  const time: PostDraft['time'] =
    at > now
      ? { kind: 'at', day: dayIn(new Date(at), zone), time: clockIn(at, zone) }
      : { kind: 'on_approval' }
  return { ...EMPTY_DRAFT, text, media, missionId, time, destinations: Object.fromEntries(again) }
}

const clockIn = (at: number, zone: string) => new Date(at + offsetAt(at, zone)).toISOString().slice(11, 16)

/** What the founder wrote stays, with the film as it was corrected or chosen since. */
export function withLatestCut(draft: PostDraft, latest: PostDraft): PostDraft {
  const { renderId, media, isGenerated, cutText } = latest
  if (!draft.renderId || !renderId) return draft
  const text = draft.text === draft.cutText ? latest.text : draft.text
  return { ...draft, renderId, media, isGenerated, cutText, text }
}

/** In the accounts' own order, whatever the order in which they were chosen. */
const chosen = ({ destinations }: PostDraft, accounts: readonly SocialAccount[]) =>
  accounts.flatMap(account => {
    const destination = destinations[account.id]
    return destination ? [{ ...destination, accountId: account.id, platform: account.platform }] : []
  })

export const draftIssues = (draft: PostDraft, accounts: readonly SocialAccount[]) =>
  postIssues({ ...draft, destinations: chosen(draft, accounts) })

export function withAccount(draft: PostDraft, account: SocialAccount, isChosen: boolean): PostDraft {
  const { [account.id]: _, ...others } = draft.destinations
  const usual = defaultPostSettings(account)
  const settings = draft.isGenerated && 'isAiGenerated' in usual ? { ...usual, isAiGenerated: true } : usual
  const own = { caption: null, settings }
  return { ...draft, destinations: isChosen ? { ...others, [account.id]: own } : others }
}

const SCHEDULE_DAYS = 14

/** An agent may have chosen a later day: that stays one of the choices. */
export function scheduleDays(now: number, zone: string, chosen = '') {
  const today = dayIn(new Date(now), zone)
  const days = Array.from({ length: SCHEDULE_DAYS }, (_, index) => addDays(today, index))
  return [...days, ...(chosen > days.at(-1)! ? [chosen] : [])].map((value, index) => ({
    value,
    label: ['Today', 'Tomorrow'][index] ?? weekdayLabel(value),
  }))
}

/** The quarter hours of a day that are still ahead. */
export const scheduleTimes = (day: string, now: number, zone: string) =>
  QUARTER_HOURS.filter(time => Date.parse(zonedInstant(day, time, zone)) > now)

/** The next quarter hour; late at night that is tomorrow's first. */
export function firstTime(now: number, zone: string): PostDraft['time'] {
  const today = dayIn(new Date(now), zone)
  const [time] = scheduleTimes(today, now, zone)
  return time
    ? { kind: 'at', day: today, time }
    : { kind: 'at', day: addDays(today, 1), time: QUARTER_HOURS[0]! }
}

/** Another day keeps the time where it offers it. */
export function onDay(day: string, time: string, now: number, zone: string): PostDraft['time'] {
  const times = scheduleTimes(day, now, zone)
  return { kind: 'at', day, time: times.includes(time) ? time : (times[0] ?? '09:00') }
}

export function toPostDraft(
  draft: PostDraft,
  { connectionId, timezone, accounts }: { connectionId: string; timezone: string; accounts: SocialAccount[] },
): ApiInputs['proposeSocialPost']['draft'] {
  const { text, media, missionId, time } = draft
  return {
    connectionId,
    missionId,
    text,
    media: media.map(({ mediaId }) => ({ mediaId })),
    destinations: chosen(draft, accounts).map(({ accountId, caption, settings }) => ({
      accountId,
      caption: caption?.trim() ? caption : null,
      settings,
    })),
    time:
      time.kind === 'at'
        ? { kind: 'at', at: zonedInstant(time.day, time.time, timezone), timezone }
        : { kind: 'on_approval' },
  }
}
