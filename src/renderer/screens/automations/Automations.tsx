import type { AutomationRecord } from '@quorvane/api-server'
import { Pause, Pencil, Play, Plus, Zap } from 'lucide-react'
import { Link, useNavigate } from 'react-router'
import { Button, IconButton } from '../../components/Button.tsx'
import { Chip } from '../../components/Chip.tsx'
import { LoadingIndicator } from '../../components/LoadingIndicator.tsx'
import { PageTitle } from '../../components/PageTitle.tsx'
import { Empty, Failed } from '../../components/ReadState.tsx'
import { Section } from '../../components/Section.tsx'
import { RunStatus } from '../../conversation/status/RunStatus.tsx'
import { useScheduleZone } from '../../data/account.data.ts'
import { useAutomations } from '../../data/automations.data.ts'
import { builtInPurpose, isOn, triggerLabel } from '../../data/automations.model.ts'
import { useFailure } from '../../data/drafts/late-failure.ts'
import { sessionAgentLabel, sessionModelLabel } from '../../data/session-models.ts'
import { formatDateTime } from '../../lib/dates.ts'
import { displayCase } from '../../lib/display-case.ts'
import { failureMessage } from '../../lib/errors.ts'
import { useLeadOn } from '../../lib/scope.ts'
import styles from './Automations.module.css'

export function Automations() {
  const { data, loading, error, retry, workspaceSlug, ...actions } = useAutomations()
  const [failure, setFailure] = useFailure(`automations ${workspaceSlug}`)
  const navigate = useNavigate()
  const leadOn = useLeadOn()

  async function run(id: string) {
    setFailure(null)
    const goOn = leadOn()
    try {
      const { runId } = await actions.runNow(id)
      goOn(`/automations/runs/${runId}`)
    } catch (cause) {
      setFailure(failureMessage(cause, 'The run could not start.'))
    }
  }
  const turn = (automation: AutomationRecord) =>
    actions
      .setEnabled(automation.id, !isOn(automation))
      .catch(cause => setFailure(failureMessage(cause, 'The agent could not be changed.')))

  const own = data?.automations.filter(({ config }) => !builtInPurpose(config))
  return (
    <>
      <PageTitle title="Automations" sub="Scheduled and event-based work" />
      {loading && <LoadingIndicator compact label="Loading automations…" />}
      {error && <Failed error={`Automations couldn’t be loaded: ${error}`} retry={retry} />}
      {own && (
        <Section
          label="Your automations"
          right={
            <Button variant="primary" onClick={() => navigate('/automations/new')}>
              <Plus aria-hidden="true" />
              New agent
            </Button>
          }
        >
          <p className={styles.note}>
            Built-in agents live in <Link to="/settings/agents">Settings → Agents</Link>.
          </p>
          {own.length === 0 ? (
            <Empty title="No agents yet.">
              They work at the times you choose, or when an event arrives, and report what they found.
            </Empty>
          ) : (
            <ul className={styles.list}>
              {own.map(automation => (
                <AutomationCard
                  key={automation.id}
                  automation={automation}
                  changing={actions.changing}
                  running={actions.running}
                  onTurn={() => turn(automation)}
                  onRun={() => run(automation.id)}
                />
              ))}
            </ul>
          )}
        </Section>
      )}
      {failure && <Failed error={failure} />}
    </>
  )
}

function AutomationCard({
  automation,
  changing,
  running,
  onTurn,
  onRun,
}: {
  automation: AutomationRecord
  changing: boolean
  running: boolean
  onTurn(): void
  onRun(): void
}) {
  const { id, config, status, nextRunAt, latestRun, recentRuns } = automation
  const on = isOn(automation)
  const zone = useScheduleZone()
  const navigate = useNavigate()
  return (
    <li className={styles.card} aria-label={config.name}>
      <div className={styles.parts}>
        <div>
          <span className={styles.dim}>{config.kind === 'scheduled' ? 'Scheduled' : 'Reactive'}</span>
          <h3 className={styles.name}>
            <span title={config.name}>{config.name}</span>
            <Chip tone={on ? 'ok' : 'dim'}>{displayCase(status)}</Chip>
          </h3>
        </div>
        <div>
          <span>{triggerLabel(config, zone)}</span>
          <span className={styles.dim}>
            {sessionAgentLabel(config.engine)} · {sessionModelLabel(config.model)}
          </span>
        </div>
        <div>
          {nextRunAt && (
            <span>
              <span className={styles.dim}>Next</span> {formatDateTime(nextRunAt, Date.now(), zone)}
            </span>
          )}
          {!on && <span>Runs by itself once you resume it</span>}
          {on && !nextRunAt && config.salesRecordId && config.kind === 'scheduled' && (
            <span>Rests with its audience or lead</span>
          )}
          <span className={styles.latest}>
            <span className={styles.dim}>Latest</span>{' '}
            {latestRun ? (
              <Link to={`/automations/runs/${latestRun.id}`}>
                <RunStatus status={latestRun.status} />
              </Link>
            ) : (
              'No runs'
            )}
          </span>
          {latestRun?.errorMessage && (
            <span className={styles.error} title={latestRun.errorMessage}>
              {latestRun.errorMessage}
            </span>
          )}
        </div>
        <div className={styles.actions}>
          <IconButton label="Edit" onClick={() => navigate(`/automations/${id}`)}>
            <Pencil />
          </IconButton>
          <IconButton label={on ? 'Pause' : 'Resume'} disabled={changing} onClick={onTurn}>
            {on ? <Pause /> : <Play />}
          </IconButton>
          <IconButton label="Run now" disabled={running} onClick={onRun}>
            <Zap />
          </IconButton>
        </div>
      </div>
      {recentRuns.length > 0 && (
        <details className={styles.recent}>
          <summary>Recent runs ({recentRuns.length})</summary>
          <ul>
            {recentRuns.map(run => (
              <li key={run.id}>
                <Link to={`/automations/runs/${run.id}`} className={styles.run}>
                  <span className={styles.dim}>{run.createdAt ? formatDateTime(run.createdAt) : '—'}</span>
                  <RunStatus status={run.status} />
                  <span className={styles.cut}>{run.errorMessage || run.objective || 'Saved run'}</span>
                </Link>
              </li>
            ))}
          </ul>
        </details>
      )}
    </li>
  )
}
