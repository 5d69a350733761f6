/*
 * Draws the "By channel" section, with one row per channel. The columns are built from the results
 * at render time: the channel's name, one column for each metric the results carry, then ad money
 * if spend is known. channelMoney works out the amounts, and the column builders only look them up
 * by channel key. The error and the table do not exclude each other, so results already held stay
 * visible under a failed read.
 */
import type { ChannelResults } from '@quorvane/api-server'
import { insightPeriodLabel } from '@quorvane/operating-contracts'
import { Empty, Failed } from '../../../components/ReadState.tsx'
import { Section } from '../../../components/Section.tsx'
import type { TableColumn } from '../../../components/table/column.ts'
import type { Sort } from '../../../components/table/sort.ts'
import { Table } from '../../../components/table/Table.tsx'
import { formatInsight } from '../../../data/insights.model.ts'
import { useVisitState } from '../../../lib/visit-state.ts'
import { type ChannelMoney, channelMoney } from './channel-money.ts'
import styles from './results.module.css'

interface ChannelTableProps {
  results: ChannelResults | null
  error: string | null
}

type Channel = ChannelResults['channels'][number]
const AS_LISTED: Sort = { key: '', direction: 1 }

/** What each channel brought the company, beside what was paid for ads there. */
export function ChannelTable({ results, error }: ChannelTableProps) {
  const [sort, setSort] = useVisitState('channel sort', AS_LISTED)
  // Without results the section appears only to report an error. With no error either, the null is
  // returned and nothing is drawn, so a first load shows no sign here.
  if (!results) return error && <Section label="By channel">{<Failed error={error} />}</Section>
  const { state, period, note, channels } = results
  if (state === 'none') return null
  return (
    <Section label="By channel" right={<span className={styles.none}>{insightPeriodLabel(period)}</span>}>
      {error && <Failed error={error} />}
      {state === 'unavailable' ? (
        <Failed error={note ?? 'These numbers can’t be read now.'} />
      ) : (
        <>
          {channels.length ? (
            <Table
              label="By channel"
              columns={columnsOf(results)}
              rows={channels}
              rowId={({ key }) => key}
              sort={sort}
              onSort={setSort}
            />
          ) : (
            <Empty>No channel has a number yet.</Empty>
          )}
          {note && <p className={styles.none}>{note}</p>}
        </>
      )}
    </Section>
  )
}

function columnsOf(results: ChannelResults): TableColumn<Channel>[] {
  // Null when the results carry no spend, which drops both money columns instead of filling them
  // with dashes.
  const money = channelMoney(results)
  return [
    { key: 'channel', title: 'Channel', width: 200, cell: ({ label }) => label },
    ...results.metrics.map(
      (metric): TableColumn<Channel> => ({
        key: metric.id,
        title: metric.label,
        numeric: true,
        // Hands over the bare number, while the cell below gives its formatted text.
        value: ({ values }) => values[metric.id],
        cell: ({ values }) => formatInsight(metric, values[metric.id]),
      }),
    ),
    ...(money ? moneyColumns(money) : []),
  ]
}

function moneyColumns({ byChannel, costLabel }: ChannelMoney): TableColumn<Channel>[] {
  const column = (title: string, part: 'spend' | 'cost'): TableColumn<Channel> => ({
    key: part,
    title,
    width: 140,
    numeric: true,
    // The dash covers an unknown channel as well as a null amount: a channel with €5.00 of ads and
    // a count of 0 has a spend but no cost.
    cell: ({ key }) => byChannel.get(key)?.[part] ?? '—',
  })
  // The cost column takes its title from the first metric counted in whole things, so without such
  // a metric it is left out.
  return [column('Ad spend', 'spend'), ...(costLabel ? [column(costLabel, 'cost')] : [])]
}
