import { Settings2 } from 'lucide-react'
import { Link } from 'react-router'
import { Button, IconButton } from '../../components/Button.tsx'
import { PopoverPanel } from '../../components/PopoverPanel.tsx'
import { type BuildDetail, hasEnded } from '../../data/builds.model.ts'
import { sessionAgentLabel, sessionModelLabel } from '../../data/session-models.ts'
import styles from './Build.module.css'

export function SessionSettings({
  session,
  completing,
  onComplete,
  onOpenChange,
}: {
  session: BuildDetail
  /** Completing and reopening have to wait. */
  completing: boolean
  onComplete(): void
  onOpenChange(open: boolean): void
}) {
  const { engine, engineOptions, workingDirectory, design } = session
  const agent = [sessionAgentLabel(engine), engineOptions.model && sessionModelLabel(engineOptions.model)]
  return (
    <PopoverPanel
      label="Build settings"
      className={styles.settings}
      onOpenChange={onOpenChange}
      trigger={
        <IconButton label="Build settings">
          <Settings2 aria-hidden="true" />
        </IconButton>
      }
    >
      <dl>
        <dt>Agent</dt>
        <dd>{agent.filter(Boolean).join(' · ')}</dd>
        <dt>Working folder</dt>
        <dd>{workingDirectory ? <code>{workingDirectory}</code> : 'Local folder'}</dd>
        {design && (
          <>
            <dt>Building against</dt>
            <dd>
              <Link to={`/artifacts/${encodeURIComponent(design.id)}`}>{design.title}</Link>
            </dd>
          </>
        )}
      </dl>
      <Button size="small" disabled={completing} onClick={onComplete}>
        {hasEnded(session) ? 'Reopen' : 'Mark complete'}
      </Button>
    </PopoverPanel>
  )
}
