import type { BuildAgent, InitiativeBuild } from '@quorvane/api-server'
import { Button } from '../../../../components/Button.tsx'
import { Activity, AgentName, BuildSessionLink, BuildState, Progress } from './BuildParts.tsx'
import { activeCount, holdNote, shownAgents } from './build-agents.ts'
import styles from './builds.module.css'

/** A Build with its agents at work, in the drawer. */
export function InitiativeBuildCard({
  build,
  onOpen,
}: {
  build: InitiativeBuild
  onOpen(buildId: string): void
}) {
  const agents = shownAgents(build.agents)
  const active = activeCount(build.agents)
  const note = holdNote(build)
  return (
    <section aria-label={`Build: ${build.title}`} className={styles.card}>
      <header>
        <span className={styles.dim}>Build</span>
        <b className={styles.title} title={build.title}>
          {build.title}
        </b>
        {active > 1 && <span className={styles.dim}>{active} agents active</span>}
        <BuildState build={build} />
        <Button variant="quiet" size="small" onClick={() => onOpen(build.id)}>
          Expand
        </Button>
      </header>
      {agents.map(agent => (
        <AgentRow key={agent.id} agent={agent} />
      ))}
      {agents.length === 0 && (
        <p className={styles.dim}>
          {build.latestReply?.split('\n').find(line => line.trim()) ?? 'No activity yet.'}
        </p>
      )}
      {note && <p className={styles.hold}>{note}</p>}
      <footer>
        <Progress build={build} />
        <BuildSessionLink buildId={build.id} />
      </footer>
    </section>
  )
}

const AgentRow = ({ agent }: { agent: BuildAgent }) => (
  <div data-role={agent.role} className={styles.agent}>
    <AgentName agent={agent} />
    <div className={styles.lines}>
      {agent.lines.map((line, index) => (
        <Activity key={index} line={line} />
      ))}
      {agent.lines.length === 0 && <p className={styles.dim}>No activity in this turn yet.</p>}
    </div>
  </div>
)
