import type { SocialAccount } from '@quorvane/operating-contracts'
import { expect, it, test } from 'vitest'
import {
  draftFromRun,
  draftIssues,
  EMPTY_DRAFT,
  firstTime,
  onDay,
  type PostDraft,
  scheduleTimes,
  toPostDraft,
  withAccount,
  withLatestCut,
} from './post-draft.ts'

const account = (platform: string, privacyLevels: string[] = []): SocialAccount => ({
  id: platform,
  label: platform,
  platform,
  status: 'active',
  publishing: 'available',
  privacyLevels,
})
const ACCOUNTS = [account('x'), account('instagram'), account('tiktok', ['PUBLIC', 'SELF_ONLY'])]
const on = (platforms: string[], given: Partial<PostDraft> = {}) =>
  platforms.reduce(
    (draft, platform) => withAccount(draft, ACCOUNTS.find(({ id }) => id === platform)!, true),
    { ...EMPTY_DRAFT, ...given },
  )
const media = (...kinds: ('image' | 'video')[]) => kinds.map((kind, at) => ({ mediaId: `m${at}`, kind }))

it.each<[string, PostDraft, string[]]>([
  ['nothing', EMPTY_DRAFT, ['Choose an account.']],
  ['words alone', on(['instagram'], { text: 'a' }), ['Instagram and TikTok need an image or a video.']],
  [
    'nothing to post',
    on(['instagram']),
    ['Instagram and TikTok need an image or a video.', 'Write something or attach media.'],
  ],
  ['a mix', on(['x'], { media: media('video', 'image') }), ['Attach images or one video, not both.']],
  [
    'eleven images',
    on(['x'], { media: media(...Array<'image'>(11).fill('image')) }),
    ['Attach at most ten images.'],
  ],
  ['the longest', on(['x'], { text: 'a'.repeat(3000) }), []],
  ['too long', on(['x'], { text: 'a'.repeat(3001) }), ['A post holds 3,000 characters.']],
  [
    'too long for some',
    on(['instagram'], { text: 'a'.repeat(2201), media: media('image') }),
    ['Instagram and TikTok captions hold 2,200 characters.'],
  ],
  ['TikTok', on(['tiktok'], { media: media('video') }), ['Confirm the TikTok preview and consent.']],
])('says what is missing: %s', (_what, draft, issues) => expect(draftIssues(draft, ACCOUNTS)).toEqual(issues))

test('a post can go out at the quarter hours that are still ahead', () => {
  const at = (time: string) => Date.parse(`2025-03-12T${time}:00Z`)
  expect(firstTime(at('14:07'), 'UTC')).toEqual({ kind: 'at', day: '2025-03-12', time: '14:15' })
  expect(firstTime(at('23:50'), 'UTC')).toEqual({ kind: 'at', day: '2025-03-13', time: '00:00' })
  expect(scheduleTimes('2025-03-12', at('23:30'), 'UTC')).toEqual(['23:45'])
  expect(scheduleTimes('2025-03-11', at('00:00'), 'UTC')).toEqual([])
  expect(onDay('2025-03-12', '09:00', at('14:07'), 'UTC')).toMatchObject({ time: '14:15' })
  expect(onDay('2025-03-13', '09:00', at('14:07'), 'UTC')).toMatchObject({ time: '09:00' })
})

test('what is proposed names the accounts in their own order, and no blank caption', () => {
  const draft = on(['tiktok', 'x'], { text: ' Ahoy ' })
  draft.destinations.x!.caption = '  '
  const context = { connectionId: 'c', timezone: 'UTC', accounts: ACCOUNTS }
  expect(toPostDraft(draft, context)).toMatchObject({
    text: ' Ahoy ',
    destinations: [
      { accountId: 'x', caption: null },
      { accountId: 'tiktok', settings: { privacyLevel: 'SELF_ONLY' } },
    ],
  })
})

test.each([
  ['ready', 'film', 'film'],
  ['running', 'film', undefined],
  ['ready', null, undefined],
] as const)('makes a post of a production whose cut is %s with the file %s', (status, mediaId, expected) => {
  const cut = { id: 'cut', status, mediaId }
  const run = { renders: [cut], selectedRenderId: 'cut', brief: { message: 'Ahoy' }, missionId: 'm' }
  const draft = draftFromRun(run as unknown as Parameters<typeof draftFromRun>[0])
  expect(draft?.media[0]?.mediaId).toBe(expected)
  if (draft) expect(draft).toMatchObject({ text: 'Ahoy', missionId: 'm', renderId: 'cut' })
})

test('keeps what was written for a film that was corrected since', () => {
  const of = (renderId: string | null, text: string) => ({
    ...EMPTY_DRAFT,
    text,
    renderId,
    media: renderId ? [{ mediaId: `film of ${renderId}`, kind: 'video' as const }] : [],
  })
  expect(withLatestCut(of('old', 'My words'), of('new', 'Ahoy'))).toEqual(of('new', 'My words'))
  const unchanged = { ...of('old', 'Sea first'), cutText: 'Sea first' }
  const chosen = { ...of('new', 'Warm first'), cutText: 'Warm first' }
  expect(withLatestCut(unchanged, chosen)).toEqual(chosen)
  // The production has no usable film at the moment, or the post never was about one.
  expect(withLatestCut(of('old', 'My words'), of(null, ''))).toEqual(of('old', 'My words'))
  expect(withLatestCut(of(null, 'My words'), of('new', 'Ahoy'))).toEqual(of(null, 'My words'))
})

test('sends the film of a program to where the program publishes, as far as that can publish now', () => {
  const run = {
    renders: [{ id: 'cut', status: 'ready', mediaId: 'film' }],
    selectedRenderId: 'cut',
    brief: { message: 'Ahoy' },
    missionId: null,
    isGenerated: true,
  } as unknown as Parameters<typeof draftFromRun>[0]
  const draft = draftFromRun(
    run,
    [{ accountId: 'instagram' }, { accountId: 'gone' }],
    [account('x'), account('instagram')],
  )
  expect(draft?.destinations).toEqual({
    instagram: { caption: null, settings: { isAiGenerated: true, shareToFeed: true } },
  })
})
