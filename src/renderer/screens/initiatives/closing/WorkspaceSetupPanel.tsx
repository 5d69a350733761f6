/*
 * Shows the setup work of a conversation: briefs that can be started as Builds, and the Builds
 * already there. `WorkspaceSetupPanel` reads the data, `SetupContents` lays it out, and each
 * `SetupBuildBrief` opens a `StartSetupBuild` form on request. That form sends the ids of the
 * reviewed brief and its version, then moves on to the new Build's room. The conversation id goes
 * along into the routes, so that they can lead back.
 */
import type { WorkspaceSetup } from '@quorvane/api-server'
import { useId, useState } from 'react'
import { Link, useNavigate } from 'react-router'
import { Button } from '../../../components/Button.tsx'
import { LoadingIndicator } from '../../../components/LoadingIndicator.tsx'
import { Markdown } from '../../../components/markdown/Markdown.tsx'
import { Failed } from '../../../components/ReadState.tsx'
import { SessionComposer } from '../../../conversation/start/SessionComposer.tsx'
import { useBuildActions } from '../../../data/builds.data.ts'
import { useWorkspaceSettings } from '../../../data/workspace-settings.data.ts'
import { useWorkspaceSetup, useWorkspaceSetupActions } from '../../../data/workspace-setup.data.ts'
import { useWorkspace } from '../../../lib/workspace.tsx'
import styles from './closing.module.css'
import { buildRoom, connectRoute, setupBuildStatus } from './setup-builds.ts'

interface WorkspaceSetupPanelProps {
  conversationId: string
  /** Changes whenever the conversation brought another brief or Build. */
  setupWork: number
  /**
   * Takes away the start of new Builds; the briefs and earlier Builds stay readable.
   */
  closed: boolean
}

/** What a company conversation suggests to build for the company's own source. */
export function WorkspaceSetupPanel({ conversationId, setupWork, closed }: WorkspaceSetupPanelProps) {
  const workspace = useWorkspace()
  const { data, loading, error, retry } = useWorkspaceSetup(conversationId, setupWork)
  if (loading) return <LoadingIndicator label="Loading workspace setup…" />
  if (error) return <Failed error={error} retry={retry} />
  // The key remounts the contents when the workspace changes, so no opened form is carried over
  // into another one.
  return data && <SetupContents key={workspace?.workspaceId} data={data} closed={closed} />
}

function SetupContents({ data, closed }: { data: WorkspaceSetup; closed: boolean }) {
  // The intake note needs both: this conversation is the intake itself, and it has no completion
  // time yet. Among the Builds, just a 'Resolved' one gets the link for connecting its source, as
  // there is nothing to deploy before.
  const { conversationId, intakeId, completedAt, briefs, builds } = data
  return (
    <div className={styles.panel}>
      {!completedAt && conversationId === intakeId && <p>Intake reads what you connected and sets it up.</p>}
      {briefs.map(brief => (
        <SetupBuildBrief
          key={brief.artifactId}
          conversationId={conversationId}
          brief={brief}
          closed={closed}
        />
      ))}
      {builds.map(({ id, title, status, route }) => (
        <p key={id}>
          <Link to={buildRoom(id, conversationId)} className={styles.link}>
            {title}
          </Link>{' '}
          · {setupBuildStatus(status)}.
          {status === 'Resolved' && (
            <>
              {' '}
              Deploy the change, then{' '}
              <Link to={connectRoute(route, conversationId)} className={styles.link}>
                connect it in Sources
              </Link>
              .
            </>
          )}
        </p>
      ))}
    </div>
  )
}

interface SetupBuildBriefProps {
  conversationId: string
  brief: WorkspaceSetup['briefs'][number]
  closed: boolean
}

function SetupBuildBrief({ conversationId, brief, closed }: SetupBuildBriefProps) {
  // Held by each brief, so several can be open at once. Hiding the options unmounts the composer.
  const [open, setOpen] = useState(false)
  const form = useId()
  const { artifactId, versionId, title } = brief
  // Undefined while there is no workspace, which counts as not set up and shows the brief in
  // place.
  const isSetUp = useWorkspace()?.setupComplete
  // The composer is keyed by version, so a revised brief starts it anew instead of leaving the
  // earlier text in it.
  return (
    <div className={styles.brief}>
      {isSetUp ? (
        <Link to={`/artifacts/${encodeURIComponent(artifactId)}`} className={styles.link}>
          Review {title}
        </Link>
      ) : (
        // Until setup is finished no document's own screen can be reached.
        <details>
          <summary>Review {title}</summary>
          <Markdown md={brief.brief} />
        </details>
      )}
      {!closed && (
        <>
          <p className={styles.label}>
            Deployment and credentials may still need your input after the Build.
          </p>
          <Button aria-expanded={open} aria-controls={form} onClick={() => setOpen(!open)}>
            {open ? 'Hide Build options' : 'Start setup Build'}
          </Button>
          {open && (
            <div id={form}>
              <StartSetupBuild key={versionId} conversationId={conversationId} brief={brief} />
            </div>
          )}
        </>
      )}
    </div>
  )
}

const BOUND = 'This Build is bound to the reviewed brief. Revise the setup brief before changing its work.'

/**
 * Offers the brief as a fixed objective. The draft's id holds artifact and version, as in
 * 'setup:b1:v1', so a draft belongs to one wording of the brief. Until the settings are read, the
 * list of directories is empty.
 */
function StartSetupBuild({
  conversationId,
  brief: { artifactId, versionId, brief, capability },
}: Omit<SetupBuildBriefProps, 'closed'>) {
  const navigate = useNavigate()
  const { data: settings } = useWorkspaceSettings()
  const { pickDirectory } = useBuildActions()
  const { busy, startBuild } = useWorkspaceSetupActions()
  return (
    <SessionComposer
      kind="build"
      draftId={`setup:${artifactId}:${versionId}`}
      initialObjective={brief}
      readOnlyObjective
      workingDirectories={settings?.workingDirectories ?? []}
      onPickDirectory={pickDirectory}
      starting={busy}
      onStart={async ({ objective, mediaIds, workingDirectory = '', engine, model }, isCurrent) => {
        // The brief is trimmed for the comparison: 'Read them.\n' has to match the objective 'Read
        // them.', or a final newline would block the start. `mediaIds` must be absent, since even
        // an empty array is truthy and would be refused.
        if (objective !== brief.trim() || mediaIds) throw new Error(BOUND)
        // A refusal rejects here, before the navigation, so the form stays and can be tried again.
        const { sessionId } = await startBuild({
          missionId: conversationId,
          capability,
          briefArtifactId: artifactId,
          briefVersionId: versionId,
          workingDirectory,
          engine,
          model,
        })
        // Asked after the wait, as the attempt may no longer be current by then. The Build has
        // been started either way; only the move to its room is left out.
        if (isCurrent()) navigate(buildRoom(sessionId, conversationId))
      }}
    />
  )
}
