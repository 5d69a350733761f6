import type { ReactNode } from 'react'
import { useState } from 'react'
import { useDismiss } from '../../../../components/dismiss.ts'
import { LoadingIndicator } from '../../../../components/LoadingIndicator.tsx'
import { Drawer } from '../../../../components/layout/Drawer.tsx'
import { Failed } from '../../../../components/ReadState.tsx'
import { Tabs } from '../../../../components/Tabs.tsx'
import { RunStatus } from '../../../../conversation/status/RunStatus.tsx'
import { BuildTranscript } from '../../../../conversation/transcript/BuildTranscript.tsx'
import { useBuildSession } from '../../../../data/builds.data.ts'
import type { BuildDetail } from '../../../../data/builds.model.ts'
import { counted } from '../../../../lib/counted.ts'
import { AgentColumn } from './AgentColumn.tsx'
import { BuildSessionLink, RunningPill } from './BuildParts.tsx'
import { BuildSteering } from './BuildSteering.tsx'
import { activeCount, isRunning } from './build-agents.ts'
import styles from './builds.module.css'

const VIEWS = [
  { value: 'agents', label: 'Agents' },
  { value: 'transcript', label: 'Transcript' },
] as const

/** One Build over the room: what each agent does, what it waits for, and a box to steer it. */
export function BuildDrawer({ buildId, onClose }: { buildId: string; onClose(): void }) {
  const { session, loading, error, retry } = useBuildSession(buildId)
  const [view, setView] = useState<'agents' | 'transcript'>('agents')
  useDismiss(true, [], onClose)
  let body: ReactNode
  if (!session)
    body = error ? (
      <Failed error={error} retry={retry} />
    ) : loading ? (
      <LoadingIndicator />
    ) : (
      <p className={styles.dim}>Build not found</p>
    )
  else if (view === 'agents') body = <Agents session={session} />
  else
    body = (
      <BuildTranscript
        transcript={session.transcript}
        running={isRunning(session)}
        begun={session.runStatus !== null}
        place={`build drawer ${buildId}`}
      />
    )
  return (
    <Drawer
      label="Build"
      closeLabel="Close Build"
      title={
        <span className={styles.drawerTitle}>
          <span className={styles.dim}>Build</span>
          {session?.title ?? (loading && <LoadingIndicator compact label="Loading Build…" />)}
        </span>
      }
      right={
        <>
          <Tabs label="Build view" look="switch" tabs={VIEWS} value={view} onChange={setView} />
          {session && <DrawerState session={session} />}
          <BuildSessionLink buildId={buildId} />
        </>
      }
      width={1180}
      onClose={onClose}
    >
      <div className={styles.drawer}>
        <div className={styles.view}>{body}</div>
        <BuildSteering buildId={buildId} session={session} />
      </div>
    </Drawer>
  )
}

function DrawerState({ session }: { session: BuildDetail }) {
  const active = activeCount(session.activity)
  return isRunning(session) && active > 0 ? (
    <RunningPill label={`${counted(active, 'agent')} running`} />
  ) : (
    <RunStatus status={session.status} />
  )
}

const Agents = ({ session: { activity } }: { session: BuildDetail }) =>
  activity.length > 0 ? (
    <div className={styles.columns}>
      {activity.map(agent => (
        <AgentColumn key={agent.id} agent={agent} />
      ))}
    </div>
  ) : (
    <p className={styles.dim}>No activity in this turn yet.</p>
  )
