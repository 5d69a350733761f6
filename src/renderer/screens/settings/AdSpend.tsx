import { type AdCeiling, money } from '@quorvane/operating-contracts'
import { useState } from 'react'
import { useSearchParams } from 'react-router'
import { Button } from '../../components/Button.tsx'
import { MoneyField } from '../../components/fields/MoneyField.tsx'
import { Setting, SettingList } from '../../components/layout/SettingList.tsx'
import { PageTitle } from '../../components/PageTitle.tsx'
import { ReadState } from '../../components/ReadState.tsx'
import { StudioSelect } from '../../components/StudioSelect.tsx'
import { useAdActions, useAdCeiling } from '../../data/ads.data.ts'
import { ceilingParts } from '../../data/ads.model.ts'
import { failureMessage } from '../../lib/errors.ts'
import styles from './Settings.module.css'

/** Those in which ad accounts are billed; all of them count in hundredths. */
const CURRENCIES =
  'USD EUR GBP AUD BRL CAD CHF CZK DKK HKD ILS INR MXN MYR NOK NZD PHP PLN RON SEK SGD THB TRY ZAR'.split(' ')
const NAMES = new Intl.DisplayNames('en-US', { type: 'currency' })

export function AdSpend() {
  const { ceiling, loading, error, retry } = useAdCeiling()
  return (
    <div className={styles.general}>
      <PageTitle title="Ad spend" sub="What ads made in Quorvane may spend in a calendar month." />
      <ReadState {...{ loading, error, retry }} empty={ceiling ? false : 'The ceiling could not be read.'}>
        {ceiling && <Ceiling ceiling={ceiling} />}
      </ReadState>
    </div>
  )
}

interface Edited {
  amountCents: number | null
  currency: string
  /** Of the ceiling on which the change began. */
  revision: number
}

function Ceiling({ ceiling }: { ceiling: AdCeiling }) {
  const { busy, setCeiling } = useAdActions()
  const [edited, setEdited] = useState<Edited | null>(null)
  const [failure, setFailure] = useState<string | null>(null)
  const [query] = useSearchParams()
  const saved: Edited = { ...ceiling, amountCents: ceiling.ceilingCents }
  // Whoever comes from an ad sets the first ceiling in what its ad account pays in.
  const asked = CURRENCIES.find(code => !ceiling.ceilingCents && code === query.get('currency'))
  const { amountCents, currency, revision } = edited ?? { ...saved, ...(asked && { currency: asked }) }
  const isChanged = amountCents !== saved.amountCents || currency !== saved.currency
  const edit = (change: Partial<Edited>) => {
    setFailure(null)
    setEdited({ amountCents, currency, revision, ...change })
  }
  async function save() {
    if (amountCents === null) return
    setFailure(null)
    try {
      await setCeiling({ amountCents, currency, expectedRevision: ceiling.revision })
      setEdited(null)
    } catch (cause) {
      setFailure(failureMessage(cause, 'The ceiling changed. Reload and try again.'))
    }
  }
  const codes = CURRENCIES.includes(currency) ? CURRENCIES : [currency, ...CURRENCIES]
  return (
    <form
      onSubmit={event => {
        event.preventDefault()
        if (isChanged && !busy) void save()
      }}
    >
      <SettingList>
        <Setting
          label="Monthly ceiling"
          note={
            revision === ceiling.revision
              ? 'An ad is held to it for the month in which it is approved. Lowering it pauses none.'
              : `It was set to ${money(ceiling.ceilingCents, ceiling.currency)} meanwhile. Saving replaces that.`
          }
          failure={failure}
        >
          <span className={styles.amount}>
            <MoneyField
              ariaLabel="Monthly ceiling"
              currency={currency}
              valueCents={amountCents}
              onChange={cents => edit({ amountCents: cents })}
              disabled={busy}
            />
          </span>
          <Button type="submit" variant="primary" busy={busy} disabled={!isChanged || amountCents === null}>
            Save
          </Button>
        </Setting>
        <Setting
          label="Currency"
          note={
            currency === ceiling.currency
              ? 'The one in which your ad accounts are billed.'
              : `Ads paid in ${ceiling.currency} don’t count under a ceiling in ${currency}.`
          }
        >
          <StudioSelect
            ariaLabel="Currency"
            value={currency}
            onChange={code => edit({ currency: code })}
            options={codes.map(code => ({ value: code, label: code, hint: NAMES.of(code) }))}
            disabled={busy}
          />
        </Setting>
        {ceilingParts(ceiling)
          .slice(1)
          .map(({ label, amount }) => (
            <Setting key={label} label={label}>
              <output>{amount}</output>
            </Setting>
          ))}
      </SettingList>
    </form>
  )
}
