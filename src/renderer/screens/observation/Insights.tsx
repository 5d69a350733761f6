/*
 * Shows saved measurements of the company's metrics and has new ones read on request. Insights
 * first decides between loading, failure, a hint on how to get metrics and the connected view.
 * There, the address names the snapshot to show, or else the latest one is used. A change in the
 * controls becomes a query, the refresh answers with a new snapshot id, and that id goes into the
 * address. The snapshot then shown fills the controls again, so address, numbers and controls stay
 * together.
 */
import type { InsightsState } from '@quorvane/api-server'
import { type ComparisonMode, type DateRange, filterLabels } from '@quorvane/operating-contracts'
import { X } from 'lucide-react'
import { useState } from 'react'
import { useNavigate, useSearchParams } from 'react-router'
import { Button, LinkButton } from '../../components/Button.tsx'
import { DateRangePicker } from '../../components/fields/DateRangePicker.tsx'
import { LoadingIndicator } from '../../components/LoadingIndicator.tsx'
import { PageTitle } from '../../components/PageTitle.tsx'
import { Empty, Failed } from '../../components/ReadState.tsx'
import { StudioSelect } from '../../components/StudioSelect.tsx'
import { Tabs } from '../../components/Tabs.tsx'
import { useScheduleZone } from '../../data/account.data.ts'
import { useCompanyMcpConnection, useConnectedIntegration } from '../../data/connected-integration.data.ts'
import { useInsightSnapshot, useInsights } from '../../data/insights.data.ts'
import { formatDateTime } from '../../lib/dates.ts'
import { failureMessage } from '../../lib/errors.ts'
import { useLeadOn } from '../../lib/scope.ts'
import { type Choices, COMPARISONS, choicesOf, firstChoices, lastDays, queryFor } from './metrics/choices.ts'
import { useLiveMetrics } from './metrics/live-metrics.ts'
import styles from './metrics/metrics.module.css'
import { SnapshotView } from './metrics/SnapshotView.tsx'

const CONNECTION = '/settings/integrations?open=company-mcp'

/** The company's numbers, as they were read and saved. */
export function Insights() {
  const insights = useInsights()
  const { data, loading, error, retry, workspaceSlug } = insights
  // The key mounts Connected anew for another workspace, which drops the choices, the group and
  // the failure of the one before.
  return (
    <>
      <PageTitle
        title="Metrics"
        right={<LinkButton to={CONNECTION}>{data?.connection ? 'Connection' : 'Connect metrics'}</LinkButton>}
      />
      {loading ? (
        <LoadingIndicator label="Loading metrics…" />
      ) : error || !data ? (
        <Failed error={`Metrics couldn’t be loaded: ${error}`} retry={retry} />
      ) : data.connection ? (
        <Connected key={workspaceSlug} insights={insights} data={data} connection={data.connection} />
      ) : (
        <NoMetrics />
      )}
    </>
  )
}

/**
 * Reached only without a metrics connection. It looks for PostHog first and leaves the question of
 * the company MCP server to NoSource, so that second lookup starts only when the first found
 * nothing.
 */
function NoMetrics() {
  const { connection: posthog, loading } = useConnectedIntegration('posthog')
  if (loading) return <LoadingIndicator label="Loading metrics…" />
  if (posthog)
    return (
      <Empty
        title="No numbers on record yet"
        action={
          <LinkButton to="/automations/new" variant="primary">
            Create an agent
          </LinkButton>
        }
      >
        PostHog is connected. Create an agent that reads the number that matters and puts it on record here.
      </Empty>
    )
  return <NoSource />
}

/**
 * A connected server without metrics and no server at all need different next steps: creating an
 * agent, or making the connection.
 */
function NoSource() {
  const { connection, loading } = useCompanyMcpConnection()
  if (loading) return <LoadingIndicator label="Loading metrics…" />
  if (connection)
    return (
      <Empty
        title="Your tool server offers no metrics yet"
        action={
          <LinkButton to="/automations/new" variant="primary">
            Create an agent
          </LinkButton>
        }
      >
        The company MCP server is connected. Its metrics stand here once it offers some, and so do numbers
        that your agents put on record: create one that finds the number that matters.
      </Empty>
    )
  return (
    <Empty
      title="No metrics source connected"
      action={
        <LinkButton to={CONNECTION} variant="primary">
          Connect the company MCP
        </LinkButton>
      }
    >
      Metrics come from the company MCP server. Numbers that your agents put on record stand here too.
    </Empty>
  )
}

interface ConnectedProps {
  insights: ReturnType<typeof useInsights>
  data: InsightsState
  connection: NonNullable<InsightsState['connection']>
}

function Connected({ insights, data, connection }: ConnectedProps) {
  const { workspaceSlug, refreshing, pinning, catchUpError } = insights
  const [query] = useSearchParams()
  const navigate = useNavigate()
  const leadOn = useLeadOn()
  const named = query.get('snapshot')
  const saved = useInsightSnapshot(named)
  // While a named snapshot loads or after it failed, this stays without a value. Falling back to
  // the latest would show other numbers than the address names.
  const snapshot = named ? saved.data : data.snapshot
  const zone = useScheduleZone()
  // Null until a snapshot was copied or something was chosen; until then the first choices follow
  // the schedule's time zone, even if that arrives late.
  const [chosen, setChoices] = useState<Choices | null>(null)
  const choices = chosen ?? firstChoices(zone)
  // The id of the snapshot whose choices were last taken over.
  const [copied, setCopied] = useState<string | null>(null)
  const [group, setGroup] = useState('All')
  const [failure, setFailure] = useState<string | null>(null)
  const live = useLiveMetrics(workspaceSlug, snapshot, group)
  // The controls always describe what is on the screen.
  if (snapshot && snapshot.id !== copied) {
    // State set during render makes React render again before anything is painted, so old controls
    // never appear over new numbers. Remembering the id ends the loop: going from snapshot A to B
    // copies once, and later choices on B are kept until another snapshot comes.
    setCopied(snapshot.id)
    setChoices(choicesOf(snapshot))
  }
  const { metrics, source } = connection.catalog
  const isActive = connection.status === 'Active'
  // The set drops repeated groups and keeps their first order: metrics in Sales, Usage and Sales
  // give All, Sales, Usage.
  const groups = ['All', ...new Set(metrics.map(metric => metric.group))]

  // Takes the choices as an argument because a state just set is not visible until the next
  // render. The buttons call it through an arrow function, or the click event would arrive as the
  // choices.
  async function refresh(next: Choices = choices) {
    setFailure(null)
    const asked = queryFor({
      choices: next,
      metrics,
      pinned: connection.pinnedMetricIds,
      group,
      splits: live.splits,
    })
    // queryFor answers with a string when no query can be made from the choices. That string is
    // the message to show, and nothing is requested.
    if (typeof asked === 'string') return setFailure(asked)
    const goOn = leadOn()
    try {
      const { id } = await insights.refresh(asked, group)
      // Reached only after a successful read, so a failure leaves the address and the snapshot on
      // screen as they were. The new id makes the fresh snapshot the named one, even if an older
      // one was open.
      goOn(`/insights?snapshot=${id}`, { replace: true })
    } catch (cause) {
      setFailure(failureMessage(cause, 'Measurements could not be refreshed.'))
    }
  }
  /** Each choice is read at once, as far as it is complete. */
  function choose(changed: Partial<Choices>, isComplete = true) {
    // Only the changed fields are replaced: choosing another period keeps the comparison, the time
    // zone and the filters.
    const next = { ...choices, ...changed }
    setChoices(next)
    // An inactive connection still lets the choices change, but reads nothing. The read isn't
    // awaited, as refresh reports its own failed requests through setFailure.
    if (isComplete && isActive) void refresh(next)
  }
  // Pinning shares the failure slot with refresh, so starting either one clears the message of the
  // other.
  async function pin(metricId: string, pinned: boolean) {
    setFailure(null)
    try {
      await insights.pin(metricId, pinned)
    } catch (cause) {
      setFailure(failureMessage(cause, 'The pin could not be saved.'))
    }
  }
  // The last action's failure comes first, then that of loading the named snapshot, then that of
  // catching up. Only one is shown at a time.
  const problem = failure ?? saved.error ?? catchUpError
  // A snapshot counts as outdated when the latest one was captured after it, so the latest never
  // does. The empty state is kept for an address without a snapshot; a named one that failed to
  // load leaves just the error.
  return (
    <div className={styles.page}>
      <section aria-label={source.label} className={styles.controls}>
        <h2>{source.label}</h2>
        <Controls choices={choices} disabled={refreshing} onChoose={choose} />
        <Button
          variant="primary"
          disabled={!isActive}
          busy={refreshing}
          busyLabel="Reading metrics…"
          onClick={() => refresh()}
        >
          Refresh
        </Button>
      </section>
      <div className={styles.views}>
        <Tabs
          label="Metric groups"
          look="switch"
          tabs={groups.map(value => ({ value, label: value }))}
          value={group}
          onChange={setGroup}
        />
        {data.history.length > 0 && (
          <StudioSelect
            ariaLabel="Saved measurements"
            placeholder="Saved measurements"
            value={snapshot?.id ?? ''}
            onChange={id => navigate(`/insights?snapshot=${id}`)}
            options={data.history.map(({ id, createdAt, title }) => ({
              value: id,
              label: formatDateTime(createdAt),
              hint: title,
            }))}
          />
        )}
      </div>
      {problem && (
        <Failed error={snapshot ? `${problem} The saved measurements below have not changed.` : problem} />
      )}
      {!isActive && (
        <p className={styles.amb}>This connection is inactive. Reconnect it to refresh measurements.</p>
      )}
      {named && saved.loading ? (
        <LoadingIndicator label="Loading saved measurements…" />
      ) : snapshot ? (
        <SnapshotView
          snapshot={snapshot}
          isOutdated={Boolean(data.snapshot && data.snapshot.capturedAt > snapshot.capturedAt)}
          connection={connection}
          group={group}
          live={live}
          pinning={pinning}
          onPin={pin}
        />
      ) : (
        !named && (
          <Empty
            title="No measurements yet"
            action={
              <Button variant="primary" disabled={refreshing} onClick={() => refresh()}>
                Read metrics
              </Button>
            }
          >
            Read and save the last seven completed days.
          </Empty>
        )
      )}
    </div>
  )
}

/**
 * Holds no state: every control reports only the field it changed, and choose merges it into the
 * rest.
 */
function Controls({
  choices: { dates, timezone, comparison, custom, filters },
  disabled,
  onChoose,
}: {
  choices: Choices
  disabled: boolean
  /**
   * Is false only when the custom comparison is picked, because its period is still to be chosen.
   * That choice shows the second date picker, and picking dates there starts the read.
   */
  onChoose(changed: Partial<Choices>, isComplete?: boolean): void
}) {
  // The presets count their days in the time zone of the choices. A filter is removed by position,
  // so the labels must come in the order of the filter entries: pressing the second label drops
  // entry 1 and keeps the others.
  return (
    <>
      <div className={styles.control}>
        <span>Reporting period</span>
        <DateRangePicker
          value={dates}
          disabled={disabled}
          presets={[7, 30, 90].map(days => ({ label: `${days} days`, value: lastDays(days, timezone) }))}
          onChange={(dates: DateRange) => onChoose({ dates })}
        />
      </div>
      <div className={styles.control}>
        <span>Compare to</span>
        <StudioSelect
          ariaLabel="Compare to"
          disabled={disabled}
          value={comparison}
          options={COMPARISONS}
          onChange={mode => onChoose({ comparison: mode as ComparisonMode }, mode !== 'custom')}
        />
      </div>
      {comparison === 'custom' && (
        <div className={styles.control}>
          <span>Comparison period</span>
          <DateRangePicker
            label="Comparison period"
            value={custom}
            disabled={disabled}
            onChange={(custom: DateRange) => onChoose({ custom })}
          />
        </div>
      )}
      {Object.keys(filters).length > 0 && (
        <div className={styles.control}>
          <span>Only</span>
          <div className={styles.filters}>
            {filterLabels(filters).map((label, at) => (
              <Button
                key={label}
                aria-label={`Remove the filter ${label}`}
                disabled={disabled}
                onClick={() =>
                  onChoose({
                    filters: Object.fromEntries(Object.entries(filters).filter((_, one) => one !== at)),
                  })
                }
              >
                {label}
                <X aria-hidden="true" />
              </Button>
            ))}
          </div>
        </div>
      )}
    </>
  )
}
