// What the ad composer holds, and what follows from it at this moment.
import type { ListedAd } from '@quorvane/api-server'
import {
  adLimit,
  audienceLimit,
  budgetLimit,
  fitLine,
  type LaunchDraft,
  lastDayOf,
  leastDailyCents,
  maxSpend,
  money,
} from '@quorvane/operating-contracts'
import { useState } from 'react'
import { useNavigate, useSearchParams } from 'react-router'
import { useScheduleZone } from '../../../data/account.data.ts'
import { useAdActions, useAdCeiling, useAdOptions, useAds } from '../../../data/ads.data.ts'
import { ownDrafts, useOwnDraft } from '../../../data/drafts/own-drafts.ts'
import { useSocialAccounts } from '../../../data/social.data.ts'
import { failureMessage } from '../../../lib/errors.ts'
import { useLeadOn } from '../../../lib/scope.ts'
import {
  type AdForm,
  type AdMode,
  type AdTarget,
  adFormIssues,
  adFormOf,
  emptyAdForm,
  toAdDraft,
} from './ad-form.ts'
import { endDayOptions } from './report.ts'

/**
 * The ad parameter outranks post, and any change other than resume counts as a budget change:
 * "?ad=7&change=resume" gives resume, "?ad=7" budget, "?post=3" boost, and nothing at all launch.
 */
function modeOf(parameters: URLSearchParams): AdMode {
  if (parameters.get('ad')) return parameters.get('change') === 'resume' ? 'resume' : 'budget'
  return parameters.get('post') ? 'boost' : 'launch'
}

/** An ad that can't be proposed yet sends the founder elsewhere: for a ceiling, an account, an image. */
const unsent = ownDrafts<{
  form: AdForm
  /** The same for every attempt, so that one whose answer got lost isn't proposed twice. */
  requestKey: string
}>('qv:ad-draft')

/** Opens a new ad that begins with what another one said. What the founder changed of it before stays. */
export function useAdAgain(adId: string) {
  // Serves both as the draft's key and as the query of the page. useAdComposer finds the draft
  // under its own parameters.toString(), so the two strings must stay identical.
  const address = new URLSearchParams({ again: adId }).toString()
  const kept = useOwnDraft(unsent, address)
  const zone = useScheduleZone()
  const navigate = useNavigate()
  return (draft: LaunchDraft) => {
    if (!kept.value) kept.write({ form: adFormOf(draft, zone), requestKey: crypto.randomUUID() })
    navigate(`/growth/ads/new?${address}`)
  }
}

/**
 * Lets code behind the type guard in useAdComposer read quorvane without checking for it again.
 */
export type OwnAd = ListedAd & Required<Pick<ListedAd, 'quorvane'>>

export function useAdComposer() {
  const [parameters] = useSearchParams()
  const leadOn = useLeadOn()
  const mode = modeOf(parameters)
  const isChange = mode === 'budget' || mode === 'resume'
  // Each address has its own draft, so a boost of one post and a change to some ad don't overwrite
  // each other.
  const kept = useOwnDraft(unsent, parameters.toString() || 'new')
  // Created once per mount. A key made on each render would differ between two attempts at the
  // same proposal.
  const [untouched] = useState(() => ({
    form: { ...emptyAdForm, accountId: parameters.get('account') ?? '' },
    requestKey: crypto.randomUUID(),
  }))
  const { form: typed, requestKey } = kept.value ?? untouched
  const [failure, setFailure] = useState<string | null>(null)

  const accounts = useSocialAccounts()
  const { ceiling } = useAdCeiling()
  const ads = useAds(28, isChange)
  const options = useAdOptions(isChange ? '' : typed.accountId)
  const { busy, propose } = useAdActions()
  const zone = useScheduleZone()
  const now = new Date()

  const ad = ads.data?.ads.find(
    (one): one is OwnAd => one.canChange && one.quorvane?.adId === parameters.get('ad'),
  )
  const usable = (options.options?.adAccounts ?? []).filter(account => account.usable)
  // A single usable ad account is taken without asking. With two or more and no valid choice this
  // is null, and adFormIssues asks for one.
  const chosen =
    usable.find(account => account.id === typed.adAccountId) ?? (usable.length === 1 ? usable[0] : null)
  // The form as it holds right now, worked out from what was typed and never written back by
  // itself. Choices that no longer exist, such as an audience of another ad account, fall away
  // here, so the issues and the proposal both see the corrected values.
  const form: AdForm = {
    ...typed,
    adAccountId: chosen?.id ?? '',
    audienceId: chosen?.audiences.some(one => one.id === typed.audienceId) ? typed.audienceId : null,
    // Until it is edited, a change of budget begins with the present one.
    dailyCents: mode === 'budget' && !kept.value ? (ad?.quorvane.dailyBudgetCents ?? null) : typed.dailyCents,
    // One that was left for days may have been chosen to end by now.
    endDay: endDayOptions(now, zone).some(({ value }) => value === typed.endDay) ? typed.endDay : '',
  }
  const endDay = isChange ? ad?.quorvane.endsAt && lastDayOf(ad.quorvane.endsAt, zone) : form.endDay
  const dailyCents = mode === 'resume' ? ad?.quorvane.resumedDailyCents : form.dailyCents
  // Needs a budget, an end and a known ceiling; until then there is nothing to compare. Changes to
  // an existing ad skip this check.
  const fit =
    !isChange && dailyCents && endDay && ceiling
      ? fitLine({ dailyCents, endDay, now, timezone: zone, ceiling })
      : null
  // With a ceiling of zero the same line moves out of problems into its own field. It still blocks
  // the proposal, because canPropose looks at fit.
  const needsCeiling = ceiling?.ceilingCents === 0 ? fit : null
  const issues = adFormIssues(form, mode)
  const platform = accounts.state?.accounts.find(({ id }) => id === form.accountId)?.platform ?? ''
  const currency = (isChange ? ad?.currency : options.options?.currency) ?? ceiling?.currency ?? 'USD'
  const least = leastDailyCents(platform, chosen?.minimumDailyCents)
  // The first limit that applies is the one shown. A saved audience skips the check on countries
  // and ages, and the lowest budget is checked last: with a least of 1000, 900 cents is refused
  // and 1000 passes.
  const limit = isChange
    ? null
    : (adLimit(platform, mode) ??
      (form.audienceId ? null : audienceLimit(platform, form)) ??
      (dailyCents && dailyCents < least ? budgetLimit(platform, money(least, currency)) : null))

  // The assertions hold because modeOf picks boost only with a post parameter, and budget or
  // resume only with an ad parameter.
  function target(): AdTarget {
    if (mode === 'boost') return { mode, postId: parameters.get('post')! }
    if (mode !== 'launch') return { mode, adId: parameters.get('ad')! }
    return { mode, audienceName: chosen?.audiences.find(one => one.id === form.audienceId)?.name }
  }

  return {
    mode,
    form,
    // Merges into what was typed, not into the derived form, so an ad account that was filled in
    // automatically isn't stored as a choice. The requestKey is carried along unchanged.
    edit(change: Partial<AdForm>) {
      setFailure(null)
      const { form: known } = kept.value ?? untouched
      kept.write({ requestKey, form: { ...known, ...change } })
    },
    hasEdits: kept.value !== null,
    discard: kept.clear,
    /** What to say while there is no ceiling. */
    needsCeiling,
    zone,
    now,
    ad,
    isMissing: isChange && Boolean(ads.data) && !ads.data?.errors.length && !ad,
    accounts: (accounts.state?.accounts ?? []).filter(
      account => accounts.state?.selectedIds.includes(account.id) && account.status === 'active',
    ),
    connected: accounts.state?.connected ?? false,
    connectionId: accounts.state?.connectionId ?? '',
    platform,
    loading: accounts.loading || (isChange && ads.loading),
    options,
    adAccount: chosen,
    currency,
    maximum: dailyCents && endDay ? maxSpend(dailyCents, now, endDay, zone) : null,
    issues,
    problems: [
      failure,
      accounts.error,
      isChange ? ads.error : null,
      ...(isChange ? (ads.data?.errors ?? []) : []),
      options.error,
      limit,
      needsCeiling ? null : fit,
    ].filter(problem => problem !== null),
    busy,
    canPropose: !issues.length && !fit && !limit && (!isChange || Boolean(ad)),
    async propose() {
      setFailure(null)
      const goOn = leadOn()
      // Taken before the await, so that the draft is compared with the one that was sent.
      const sent = kept.capture()
      try {
        await propose(toAdDraft(form, target(), zone), requestKey)
        sent.clearIfUnchanged()
        goOn('/growth?tab=ads')
      } catch (cause) {
        // The draft and its requestKey stay after a failure, so the next attempt goes out under
        // the same key.
        setFailure(failureMessage(cause, 'The ad was not proposed.'))
      }
    },
  }
}
export type AdComposerState = ReturnType<typeof useAdComposer>
