import { AD_GOALS, type AdGoal, socialPlatformName } from '@quorvane/operating-contracts'
import { SelectField } from '../../../components/fields/SelectField.tsx'
import { Section } from '../../../components/Section.tsx'
import { Skeleton } from '../../../components/Skeleton.tsx'
import { Tabs } from '../../../components/Tabs.tsx'
import { AllowAds } from './AllowAds.tsx'
import type { AdComposerState } from './ad-composer.ts'

const GOALS = Object.entries(AD_GOALS).map(([value, label]) => ({ value: value as AdGoal, label }))

/** Where the ad is shown, and who pays for it. */
export function AdPlaceFields({
  mode,
  form,
  edit,
  accounts,
  options,
  platform,
  connectionId,
}: AdComposerState) {
  const payers = options.options?.adAccounts ?? []
  return (
    <>
      {mode === 'launch' && (
        <SelectField
          label="Account"
          placeholder="Choose an account"
          value={form.accountId}
          options={accounts.map(({ id, label, platform }) => ({
            value: id,
            label: `${label} · ${socialPlatformName(platform)}`,
          }))}
          onChange={accountId => edit({ accountId, adAccountId: '', audienceId: null })}
        />
      )}
      {options.loading ? (
        <Skeleton rows={1} label="Loading ad accounts…" />
      ) : (
        <SelectField
          label="Ad account"
          placeholder="Choose an ad account"
          disabled={!options.options}
          value={form.adAccountId}
          // With nothing to choose, the reasons would stand in a list that nobody has cause to open.
          hint={
            payers.some(({ usable }) => usable)
              ? undefined
              : payers.map(({ name, reason }) => `${name}: ${reason}`).join(' ') || undefined
          }
          options={payers.map(({ id, name, usable, reason }) => ({
            value: id,
            label: name,
            hint: reason ?? undefined,
            disabled: !usable,
          }))}
          onChange={adAccountId => edit({ adAccountId, audienceId: null })}
        />
      )}
      {form.accountId && options.options?.adAccounts.length === 0 && (
        <AllowAds
          accountId={form.accountId}
          platform={platform}
          connectionId={connectionId}
          onReturn={options.retry}
        />
      )}
      {mode === 'boost' && (
        <Section label="Goal">
          <Tabs label="Goal" look="switch" value={form.goal} tabs={GOALS} onChange={goal => edit({ goal })} />
        </Section>
      )}
    </>
  )
}
