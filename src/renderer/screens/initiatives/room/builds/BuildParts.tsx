import type { AgentLine, BuildAgent, InitiativeBuild } from '@quorvane/api-server'
import { Link } from 'react-router'
import { Chip } from '../../../../components/Chip.tsx'
import { RunStatus } from '../../../../conversation/status/RunStatus.tsx'
import { isAtWork, lineText, progressOf, roleLine } from './build-agents.ts'
import styles from './builds.module.css'

export const RunningPill = ({ label }: { label: string }) => (
  <Chip tone="ok">
    <i aria-hidden="true" className={styles.dot} />
    {label}
  </Chip>
)

export const BuildState = ({ build }: { build: InitiativeBuild }) =>
  isAtWork(build) ? (
    <RunningPill label="Running" />
  ) : (
    <RunStatus status={build.held ? 'HELD' : build.status} />
  )

export const Activity = ({ line }: { line: AgentLine }) => (
  <p data-kind={line.kind} title={line.text} className={styles.activity}>
    {lineText(line)}
  </p>
)

export const AgentName = ({ agent }: { agent: BuildAgent }) => (
  <>
    <span aria-hidden="true" data-role={agent.role} className={styles.avatar}>
      {agent.name.charAt(0).toUpperCase()}
    </span>
    <span className={styles.agentName}>
      <b>{agent.name}</b>
      <span>{roleLine(agent)}</span>
    </span>
  </>
)

export function Progress({ build }: { build: InitiativeBuild }) {
  const { done, total } = build
  return (
    <div className={styles.progress}>
      <div
        role="progressbar"
        aria-label="Plan tasks done"
        aria-valuemin={0}
        aria-valuemax={total}
        aria-valuenow={done}
        className={styles.track}
      >
        <i style={{ width: `${total > 0 ? Math.round((done / total) * 100) : 0}%` }} />
      </div>
      {progressOf(build)}
    </div>
  )
}

export const BuildSessionLink = ({ buildId }: { buildId: string }) => (
  <Link to={`/build/${encodeURIComponent(buildId)}`} className={styles.link}>
    Open Build session →
  </Link>
)
