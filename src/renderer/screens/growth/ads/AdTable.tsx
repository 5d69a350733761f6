/*
 * Lists ads as a sortable table, one row per ad, with buttons to change, pause or rewrite it.
 * AdTable holds only the sort choice. It passes busy and onPause through columnsOf to the controls
 * cell of each row, so pausing stays in the caller's hands. Budget changes and resuming are links
 * to the composer, and WriteAnew opens a new ad from a refused one.
 */
import type { ListedAd } from '@quorvane/api-server'
import { money, socialPlatformName } from '@quorvane/operating-contracts'
import { Button, LinkButton } from '../../../components/Button.tsx'
import { Chip } from '../../../components/Chip.tsx'
import type { TableColumn } from '../../../components/table/column.ts'
import type { Sort } from '../../../components/table/sort.ts'
import { Table } from '../../../components/table/Table.tsx'
import { adStatus } from '../../../data/ads.model.ts'
import { grouped } from '../../../lib/counted.ts'
import { useVisitState } from '../../../lib/visit-state.ts'
import styles from './ads.module.css'
import { adIsOn } from './report.ts'
import { WriteAnew } from './WriteAnew.tsx'

/** As the networks list them, until a heading is pressed. */
const AS_LISTED: Sort = { key: '', direction: 1 }

/**
 * Without a currency the figure is still shown, as a bare number: 1234 cents becomes "12.34".
 */
const amount = (cents: number, currency: string | null) =>
  currency ? money(cents, currency) : (cents / 100).toFixed(2)

interface Changes {
  busy: boolean
  onPause(providerAdId: string): void
}

export function AdTable({ ads, ...changes }: Changes & { ads: ListedAd[] }) {
  const [sort, setSort] = useVisitState('ad sort', AS_LISTED)
  return (
    <Table
      label="Ads"
      columns={columnsOf(changes)}
      rows={ads}
      rowId={ad => ad.id}
      sort={sort}
      onSort={setSort}
    />
  )
}

/**
 * Built anew on every render, because the controls cell closes over the current busy and onPause.
 */
const columnsOf = (changes: Changes): TableColumn<ListedAd>[] => [
  { key: 'ad', title: 'Ad', width: 220, cell: ad => <Name ad={ad} /> },
  { key: 'status', title: 'Status', width: 112, value: ad => ad.status, cell: ad => <Status ad={ad} /> },
  figure(
    'spend',
    'Spend',
    96,
    ad => ad.spendCents,
    ad => amount(ad.spendCents, ad.currency),
  ),
  figure(
    'results',
    'Results',
    80,
    ad => ad.results,
    ad => grouped(ad.results),
  ),
  figure(
    'cost',
    'Cost per result',
    116,
    ad => ad.costPerResultCents,
    ad => (ad.costPerResultCents === null ? '—' : amount(ad.costPerResultCents, ad.currency)),
  ),
  figure(
    'return',
    'Return',
    80,
    ad => ad.roas,
    ad => (ad.roas > 0 ? `${ad.roas.toFixed(1)}×` : '—'),
  ),
  { key: 'controls', title: '', width: 196, cell: ad => <AdControls ad={ad} {...changes} /> },
]

/**
 * Keeps the raw number (value) apart from its text (cell). A missing cost per result therefore
 * stays null in value while the cell shows a dash.
 */
const figure = (
  key: string,
  title: string,
  width: number,
  value: (ad: ListedAd) => number | null,
  cell: (ad: ListedAd) => string,
): TableColumn<ListedAd> => ({ key, title, width, numeric: true, value, cell })

const Name = ({ ad: { name, platform, quorvane } }: { ad: ListedAd }) => (
  <div className={styles.name} title={name}>
    <span>{name}</span>
    <small>{socialPlatformName(platform)}</small>
    {quorvane?.lastError && <small className={styles.critical}>{quorvane.lastError}</small>}
  </div>
)

function Status({ ad: { status, quorvane } }: { ad: ListedAd }) {
  const shown = adStatus(status)
  // A second chip appears only for these two states. An ad without quorvane falls back to an empty
  // string, which isn't in the list, so the assertion after && is never reached with nothing
  // there.
  const fault = ['mismatch', 'failed'].includes(quorvane?.status ?? '') && adStatus(quorvane!.status)
  return (
    <div className={styles.chips}>
      <Chip tone={shown.tone}>{shown.label}</Chip>
      {fault && <Chip tone="crit">{fault.label}</Chip>}
    </div>
  )
}

function AdControls({
  ad: { id, name, status, canChange, quorvane },
  busy,
  onPause,
}: Changes & { ad: ListedAd }) {
  // Both links that use this are drawn only when quorvane is present, so "undefined" never ends up
  // in the address. The links and WriteAnew use quorvane.adId, whereas Pause hands over the row's
  // own id.
  const change = (kind: string) => `/growth/ads/new?ad=${quorvane?.adId}&change=${kind}`
  return (
    <div className={styles.controls}>
      {canChange && quorvane && (
        <LinkButton size="small" to={change('budget')}>
          Change budget
        </LinkButton>
      )}
      {canChange && quorvane?.status === 'paused' && (
        <LinkButton size="small" to={change('resume')}>
          Resume
        </LinkButton>
      )}
      {quorvane?.refused && <WriteAnew adId={quorvane.adId} name={name} refused={quorvane.refused} />}
      {adIsOn(status) && (
        <Button size="small" aria-label={`Pause ${name}`} disabled={busy} onClick={() => onPause(id)}>
          Pause
        </Button>
      )}
    </div>
  )
}
