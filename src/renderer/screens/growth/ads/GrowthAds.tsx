/*
 * Puts the ads report on one page: decisions that wait, the spend ceiling, problems, unconfirmed
 * changes, ads that don't run, totals and the ad table. The period comes from the address and
 * decides which report useAds reads; choosing another one rewrites the address, which renders the
 * page again. Pausing is the one change made from here directly, and its failure joins the
 * report's own errors in one list. The smaller components below only turn parts of the report into
 * markup.
 */
import type { AdsReport, PendingAd, UnconfirmedAdChange } from '@quorvane/api-server'
import { money, socialPlatformName } from '@quorvane/operating-contracts'
import { Link, useSearchParams } from 'react-router'
import { LinkButton } from '../../../components/Button.tsx'
import { Chip } from '../../../components/Chip.tsx'
import { Notice } from '../../../components/Notice.tsx'
import { Empty, Failed, ReadState } from '../../../components/ReadState.tsx'
import { Section } from '../../../components/Section.tsx'
import { Tabs } from '../../../components/Tabs.tsx'
import { Unconfirmed } from '../../../components/Unconfirmed.tsx'
import { useScheduleZone } from '../../../data/account.data.ts'
import { useAdActions, useAds } from '../../../data/ads.data.ts'
import { adStatus, ceilingParts } from '../../../data/ads.model.ts'
import { useSettlement } from '../../../data/settlement.data.ts'
import { useSocialAccounts } from '../../../data/social.data.ts'
import { grouped } from '../../../lib/counted.ts'
import { formatDate } from '../../../lib/dates.ts'
import { DecisionQueue } from '../../decisions/embed.ts'
import { CONNECT } from '../connect.ts'
import { AdTable } from './AdTable.tsx'
import styles from './ads.module.css'
import { DailySpend } from './DailySpend.tsx'
import { AD_PERIODS, type AdPeriod, adPeriod, spendDays, versusPrevious } from './report.ts'
import { WriteAnew } from './WriteAnew.tsx'

/** Every ad of the company under the month's ceiling. Nothing here spends money. */
export function GrowthAds() {
  const [parameters, setParameters] = useSearchParams()
  // The address is the only place where the period is kept, so a reload or a shared address shows
  // the same one.
  const days = adPeriod(parameters.get('days'))
  const { data, loading, error, retry } = useAds(days)
  // The table's handler swallows the rejection of pause, because the message to show arrives here
  // as failure.
  const { busy, error: failure, pause } = useAdActions()
  // Still undefined while the accounts load. The checks below compare with false exactly, so
  // neither the notice nor the disabled Pause buttons appear before the answer is known.
  const { state: accounts } = useSocialAccounts()
  const zone = useScheduleZone()
  // Starts from the known parameters, so that others in the address, such as a tab, survive.
  // Replacing the entry keeps the back button from stepping through every period that was tried.
  const choose = (next: AdPeriod) =>
    setParameters(
      known => {
        // 28 is written as no parameter at all, so adPeriod has to read a missing value as 28.
        // Change both together.
        if (next === 28) known.delete('days')
        else known.set('days', String(next))
        return known
      },
      { replace: true },
    )
  // The Set drops a message that both pause and the report give. The messages serve as React keys
  // below, so they must be unique.
  const problems = [...new Set([failure, ...(data?.errors ?? [])])].filter(problem => problem !== null)
  // The decision queue stands outside ReadState, so it stays visible while the report loads, fails
  // or has no account. Inside, the line about no ads is held back when the report has errors,
  // since an incomplete answer doesn't prove that there are none.
  return (
    <div className={styles.ads}>
      <DecisionQueue scope={{ actionType: 'run_ad' }} />
      <ReadState
        {...{ loading, error, retry }}
        skeleton={{ label: 'Loading ads…' }}
        empty={data ? !data.connected && <NotConnected /> : null}
      >
        {data && (
          <>
            {accounts?.connected === false && (
              <Notice
                actions={
                  <LinkButton size="small" to={CONNECT}>
                    Connect an account
                  </LinkButton>
                }
              >
                No social account is connected. These are the last numbers that were known.
              </Notice>
            )}
            <Ceiling ceiling={data.ceiling} />
            {problems.map(problem => (
              <Failed key={problem} error={problem} />
            ))}
            {data.unconfirmed.map(change => (
              <UnconfirmedChange key={change.executionId} change={change} />
            ))}
            {data.pending.length > 0 && <NotRunning ads={data.pending} zone={zone} />}
            <Tabs
              label="Period"
              look="switch"
              value={String(days)}
              tabs={AD_PERIODS.map(period => ({ value: String(period), label: `${period} days` }))}
              onChange={value => choose(adPeriod(value))}
            />
            {data.totals.length > 0 && <Totals report={data} />}
            {data.ads.length > 0 ? (
              <Section label="Ads">
                <AdTable
                  ads={data.ads}
                  busy={busy || accounts?.connected === false}
                  onPause={id => void pause(id).catch(() => {})}
                />
              </Section>
            ) : (
              data.errors.length === 0 && <Empty>No ads in this period.</Empty>
            )}
          </>
        )}
      </ReadState>
    </div>
  )
}

const NotConnected = () => (
  <Empty action={<LinkButton to={CONNECT}>Connect an account</LinkButton>}>
    No social account is connected, so there is nothing to advertise on yet.
  </Empty>
)

/**
 * The link to set a ceiling appears only at exactly zero, which here means that none is set.
 */
const Ceiling = ({ ceiling }: Pick<AdsReport, 'ceiling'>) => (
  <section aria-label="Spend ceiling" className={styles.ceiling}>
    <dl>
      {ceilingParts(ceiling).map(({ label, amount }) => (
        <div key={label}>
          <dt>{label}</dt>
          <dd>{amount}</dd>
        </div>
      ))}
    </dl>
    <p>
      Ads built in a network’s own manager are shown and not counted.
      {ceiling.ceilingCents === 0 && <Link to="/settings/ad-spend">Set a ceiling</Link>}
    </p>
  </section>
)

/**
 * A component of its own because useSettlement is a hook: it needs one call per change, and hooks
 * can't be called inside the map over a list whose length varies.
 */
const UnconfirmedChange = ({
  change: { executionId, title, name, summary },
}: {
  change: UnconfirmedAdChange
}) => (
  <Unconfirmed {...useSettlement(executionId)}>
    <b>
      {title} · {name}
    </b>
    <p>{summary}</p>
  </Unconfirmed>
)

/**
 * The end is the first moment after the last day, so one millisecond is taken off before
 * formatting. An end of 2026-03-13T04:00Z is midnight in New York, and the line then names 12
 * March. An ad without an end shows just its daily budget.
 */
const NotRunning = ({ ads, zone }: { ads: PendingAd[]; zone: string }) => (
  <Section label="Not running">
    <ul className={styles.pending}>
      {ads.map(({ adId, name, platform, status, dailyBudgetCents, currency, endsAt, lastError, refused }) => {
        const { label, tone } = adStatus(status)
        return (
          <li key={adId}>
            <div>
              <b title={name}>
                {name} · {socialPlatformName(platform)}
              </b>
              <p>
                {money(dailyBudgetCents, currency)} a day
                {endsAt && ` · ends ${formatDate(Date.parse(endsAt) - 1, Date.now(), zone)}`}
              </p>
              {lastError && <p className={styles.critical}>{lastError}</p>}
            </div>
            {refused && <WriteAnew {...{ adId, name, refused }} />}
            <Chip tone={tone}>{label}</Chip>
          </li>
        )
      })}
    </ul>
  </Section>
)

/**
 * One block per currency, since amounts in different currencies can't be added up. The currency is
 * named in the chart's label only when there is more than one.
 */
const Totals = ({ report: { totals, period, series } }: { report: AdsReport }) => (
  <section aria-label="Totals" className={styles.totals}>
    {totals.map(total => (
      <div key={total.currency}>
        <dl>
          <Figure
            label="Spend"
            value={money(total.spendCents, total.currency)}
            change={versusPrevious(total.spendCents, total.previousSpendCents)}
          />
          <Figure
            label="Results"
            value={grouped(total.results)}
            change={versusPrevious(total.results, total.previousResults)}
          />
        </dl>
        <DailySpend
          label={totals.length > 1 ? `Daily spend, ${total.currency}` : 'Daily spend'}
          currency={total.currency}
          days={spendDays(period, series, total.currency)}
        />
      </div>
    ))}
  </section>
)

/**
 * A null change leaves out the comparison and shows the value alone.
 */
const Figure = ({ label, value, change }: { label: string; value: string; change: string | null }) => (
  <div>
    <dt>{label}</dt>
    <dd>
      {value}
      {change && <small title="Compared with the period before">{change}</small>}
    </dd>
  </div>
)
