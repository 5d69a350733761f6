import { Chart, type ChartData } from '../../components/chart/Chart.tsx'
import { Section } from '../../components/Section.tsx'
import { type AudienceRecord, audienceName, formatMoney } from '../../data/sales.model.ts'
import { grouped } from '../../lib/counted.ts'
import { formatDate } from '../../lib/dates.ts'
import { type Bar, Bars } from './Bars.tsx'
import styles from './Insights.module.css'
import type { LeadViewProps } from './lead-view.ts'
import {
  funnelRows,
  goalProgress,
  lostReasonCounts,
  pct,
  replyRateBy,
  replyTouchCounts,
  sentPerDay,
  valueTotals,
} from './sales-figures.ts'
import type { Pipeline } from './sales-view.ts'

type SalesInsightsProps = Pick<LeadViewProps, 'leads' | 'pipeline' | 'today'> & {
  audiences: readonly AudienceRecord[]
}

const MESSAGES = 'Messages sent, last 28 days'

/** Where the pipeline leaks, and what the messages bring. */
export function SalesInsights({ leads, pipeline, today, audiences }: SalesInsightsProps) {
  const rates = (rows: ReturnType<typeof replyRateBy>): Bar[] =>
    rows.map(({ label, contacted, replied, rate }) => ({
      label,
      share: contacted ? replied / contacted : 0,
      value: rate,
      note: `${replied} of ${contacted}`,
    }))
  return (
    <div className={styles.panels}>
      {pipeline.goal && <Goal goal={pipeline.goal} progress={goalProgress(leads, audiences)} />}
      <Value totals={valueTotals(leads, pipeline)} />
      <div className={styles.wide}>
        <Section label="Stage by stage">
          <Funnel rows={funnelRows(leads, pipeline)} />
        </Section>
      </div>
      <div className={styles.wide}>
        <Section label={MESSAGES}>
          <Messages days={sentPerDay(leads, today, 28)} />
        </Section>
      </div>
      <Section label="Lost reasons">
        <Bars
          rows={counts(lostReasonCounts(leads, pipeline).map(({ name, count }) => [name, count]))}
          empty="No leads lost."
        />
      </Section>
      <Section label="Which message got the reply">
        <Bars
          rows={counts(
            replyTouchCounts(leads, pipeline).map((count, at) => [
              at === 0 ? 'First message' : `Follow-up ${at}`,
              count,
            ]),
          )}
          empty="No replies yet."
        />
      </Section>
      <Section label="Reply rate by source">
        <Bars rows={rates(replyRateBy(leads, lead => lead.source.label))} empty="No leads contacted yet." />
      </Section>
      <Section label="Reply rate by audience">
        <Bars
          rows={rates(replyRateBy(leads, lead => audienceName(audiences, lead.audienceId)))}
          empty="No leads contacted yet."
        />
      </Section>
    </div>
  )
}

function counts(rows: readonly [label: string, count: number][]): Bar[] {
  const largest = Math.max(1, ...rows.map(([, count]) => count))
  return rows.map(([label, count]) => ({ label, share: count / largest, value: String(count) }))
}

const SLICES = 5

function Goal(props: { goal: NonNullable<Pipeline['goal']>; progress: ReturnType<typeof goalProgress> }) {
  const { goal, progress } = props
  const { total, byAudience } = progress
  const others = byAudience.slice(SLICES)
  const slices = [
    ...byAudience.slice(0, SLICES),
    ...(others.length ? [{ label: 'Other', value: others.reduce((sum, { value }) => sum + value, 0) }] : []),
  ]
  const colour = (at: number) => ({ background: `var(--series-${at + 1})` })
  return (
    <div className={styles.wide}>
      <Section label="Goal">
        <p className={styles.dim}>{goal.label}</p>
        <p className={styles.total}>
          <b>{grouped(total)}</b> of {grouped(goal.target)} · {pct(total, goal.target)}
        </p>
        <div role="img" aria-label={`${total} of ${goal.target} ${goal.label}`} className={styles.goal}>
          {slices.map(({ label, value }, at) => (
            <span
              key={at}
              title={`${label}: ${grouped(value)}`}
              style={{ ...colour(at), width: `${Math.min(100, (value / goal.target) * 100)}%` }}
            />
          ))}
        </div>
        <ul className={styles.legend}>
          {slices.map(({ label, value }, at) => (
            <li key={at}>
              <i style={colour(at)} />
              {label} <span>{grouped(value)}</span>
            </li>
          ))}
        </ul>
        {total === 0 && <p className={styles.dim}>Adds up what stands under “{goal.label}” on each lead.</p>}
      </Section>
    </div>
  )
}

const Value = ({ totals }: { totals: ReturnType<typeof valueTotals> }) => {
  const groups = (
    [
      ['Open', totals.open],
      ['Won', totals.won],
    ] as const
  ).filter(([, amounts]) => amounts.length)
  return (
    groups.length > 0 && (
      <div className={styles.wide}>
        <Section label="Value">
          <dl className={styles.value}>
            {groups.map(([label, amounts]) => (
              <div key={label}>
                <dt>{label}</dt>
                {amounts.map(({ currency, valueCents }) => (
                  <dd key={currency}>{formatMoney(valueCents, currency)}</dd>
                ))}
              </div>
            ))}
          </dl>
        </Section>
      </div>
    )
  )
}

const Funnel = ({ rows }: { rows: ReturnType<typeof funnelRows> }) => (
  <div className={styles.scrolls}>
    <table className={styles.table}>
      <thead>
        <tr>
          {['Stage', 'Reached', 'Here now', 'Lost here', 'From previous', 'From the top'].map(title => (
            <th key={title} scope="col">
              {title}
            </th>
          ))}
        </tr>
      </thead>
      <tbody>
        {rows.map(row => (
          <tr key={row.stageId}>
            <th scope="row">{row.name}</th>
            <td>{row.reached}</td>
            <td>{row.hereNow}</td>
            <td>{row.lostHere || '–'}</td>
            <td>{row.step}</td>
            <td>{row.fromTop}</td>
          </tr>
        ))}
      </tbody>
    </table>
  </div>
)

function Messages({ days }: { days: ReturnType<typeof sentPerDay> }) {
  const dayLabel = (day: string) => formatDate(`${day}T12:00:00`)
  const series = (name: string, place: number, countOf: (day: (typeof days)[number]) => number) => ({
    name,
    token: `var(--series-${place})`,
    values: days.map(day => countOf(day) || null),
    exact: days.map(day => String(countOf(day))),
  })
  const data: ChartData = {
    xType: 'date',
    xs: days.map(({ date }) => Date.parse(`${date}T00:00:00Z`)),
    xLabels: days.map(({ date }) => dayLabel(date)),
    series: [series('First messages', 1, day => day.first), series('Follow-ups', 2, day => day.followUps)],
  }
  const sent = days.filter(({ first, followUps }) => first + followUps > 0)
  return (
    <>
      <Chart title={MESSAGES} data={data} style="bar" xLabel="day" yLabel="Messages" />
      <details className={styles.dim}>
        <summary>Table</summary>
        {sent.length === 0 ? (
          <p>No messages sent in this period.</p>
        ) : (
          <table className={styles.table}>
            <thead>
              <tr>
                <th scope="col">Day</th>
                <th scope="col">First messages</th>
                <th scope="col">Follow-ups</th>
              </tr>
            </thead>
            <tbody>
              {sent.map(({ date, first, followUps }) => (
                <tr key={date}>
                  <th scope="row">{dayLabel(date)}</th>
                  <td>{first}</td>
                  <td>{followUps}</td>
                </tr>
              ))}
            </tbody>
          </table>
        )}
      </details>
    </>
  )
}
