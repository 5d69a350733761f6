import { useState } from 'react'
import { Button } from '../../../components/Button.tsx'
import { Chip } from '../../../components/Chip.tsx'
import { Drawer } from '../../../components/layout/Drawer.tsx'
import { Empty, ReadState } from '../../../components/ReadState.tsx'
import { Tabs } from '../../../components/Tabs.tsx'
import { formatDateTime } from '../../../lib/dates.ts'
import type { DesignScreen } from '../design-screen.ts'
import { bridge, safeMessage } from '../studio/bridge.ts'
import styles from './pages.module.css'
import { useVersions } from './versions.data.ts'

const SCOPES = [
  { value: 'page', label: 'This page' },
  { value: 'project', label: 'Whole project' },
] as const

/** The saved versions of the selected page, and all that the project was. */
export function StudioHistory({ screen }: { screen: DesignScreen }) {
  const { project, selectedPage: page, view, locked, generation } = screen
  const [scope, setScope] = useState<'page' | 'project'>('page')
  // On the one canvas of a project without named pages nobody chooses a page.
  const hasScopes = page !== null && !(view.kind === 'feature' && view.pageId === null)
  const [error, setError] = useState<string | null>(null)
  const [restoring, setRestoring] = useState<number | null>(null)

  const restore = async (checkpoint: number) => {
    if (!project || restoring !== null || screen.isLocked()) return
    setRestoring(checkpoint)
    try {
      const answer = await bridge().restoreProject(project.id, checkpoint)
      setError(answer.ok ? null : answer.error)
      await screen.refresh()
    } catch (failed) {
      setError(safeMessage(failed))
    } finally {
      setRestoring(null)
    }
  }

  /** The current version has one only while a draft has taken its place on the canvas. */
  const versionButton = (isCurrent: boolean, checkpoint: number) => {
    if (isCurrent && project?.draft?.status !== 'recoverable') return null
    // The page's newest version may be older than the project's, whose other pages stay as they are.
    const target = isCurrent ? project!.headCheckpoint! : checkpoint
    return (
      <Button
        size="small"
        data-tooltip={isCurrent ? 'Drop the unfinished draft' : 'Make this saved version current'}
        disabled={locked || generation.busy}
        busy={restoring === target}
        onClick={() => void restore(target)}
      >
        {isCurrent ? 'Return to this version' : 'Make current'}
      </Button>
    )
  }

  const chosen = hasScopes && scope === 'page' ? page : null
  const { versions, ...read } = useVersions(project, chosen?.id ?? null)
  const active = versions.findIndex(version => version.active)
  const current = active < 0 ? versions.length - 1 : active
  return (
    <Drawer
      label="Design history"
      title="History"
      width={340}
      closeLabel="Close design history"
      onClose={() => screen.setDrawer(null)}
    >
      {page || versions.length > 0 || read.loading ? (
        <>
          {hasScopes && (
            <Tabs look="switch" label="Versions of" tabs={SCOPES} value={scope} onChange={setScope} />
          )}
          <p className={styles.label}>
            {chosen ? `Page versions · ${chosen.page?.name ?? chosen.name}` : 'Project versions'}
          </p>
          {project?.draft?.status === 'recoverable' && versions.length > 0 && (
            <p className={styles.note}>Going to a version drops the unfinished draft.</p>
          )}
          {error && (
            <p role="alert" className={styles.error}>
              {error}
            </p>
          )}
          <ReadState {...read} empty={versions.length === 0 && 'No accepted checkpoints yet'}>
            <ol reversed className={styles.versions}>
              {versions
                .map((version, index) => (
                  <li key={version.n}>
                    <p className={styles.version}>
                      <b>V{index + 1}</b>
                      {index === current && <Chip tone="ok">Current</Chip>}
                      <time dateTime={version.at}>{formatDateTime(version.at)}</time>
                    </p>
                    <p title={version.receipt} className={styles.instruction}>
                      {version.instruction || version.receipt}
                    </p>
                    {version.changes && (
                      <p className={styles.note}>
                        {chosen ? 'Also changes' : 'Changes'} {version.changes}
                      </p>
                    )}
                    {version.removes && <p className={styles.note}>Removes {version.removes}</p>}
                    {version.unreadable ? (
                      <p className={styles.error}>This version is damaged and can’t be restored.</p>
                    ) : (
                      versionButton(index === current, version.n)
                    )}
                  </li>
                ))
                .reverse()}
            </ol>
          </ReadState>
        </>
      ) : (
        <Empty>Select a page to view its history</Empty>
      )}
    </Drawer>
  )
}
