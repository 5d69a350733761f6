/*
 * Renders the toolbar part that picks, renames, creates, imports and deletes projects, with a
 * short status note beside it. The controls share one screen object: they read the lock and the
 * snapshot from it, call the bridge, refresh the screen and then open a project where one is due.
 * Because the component may be gone or the lock may have changed by the time a call returns or a
 * press arrives, handlers ask again instead of relying on the last render. Failures end up in an
 * alert or in the screen's remarks.
 */
import type { ProjectSummary } from '@shared/studio/project.ts'
import { Trash2 } from 'lucide-react'
import { type MouseEvent, useEffect, useEffectEvent, useRef, useState } from 'react'
import { Button, IconButton } from '../../../components/Button.tsx'
import { StudioSelect } from '../../../components/StudioSelect.tsx'
import { isDoubleClick } from '../../../lib/double-click.ts'
import type { DesignScreen } from '../design-screen.ts'
import { bridge, safeMessage } from '../studio/bridge.ts'
import { useOpenDesignHandoff, useWorkspaceDesigns } from '../studio/designs.data.ts'
import { useShown } from '../studio/shown.ts'
import { useImportDesign, useImportedCanvases } from './imports.ts'
import { NameField } from './NameField.tsx'
import { afterReading, designOf, optionOf, projectOptions } from './project-options.ts'
import styles from './projects.module.css'

/**
 * Undefined when unlocked, so a caller can fall back to another tooltip with `??`.
 */
const waitBefore = (locked: boolean, doing: string) =>
  locked ? `Wait for the design turn to prepare before ${doing}` : undefined

export function ProjectControls({ screen }: { screen: DesignScreen }) {
  const { project, snapshot, locked } = screen
  const text = screen.note?.text ?? ''
  const { run, proposal } = snapshot.theme
  // While the theme run goes on, the note keeps its “reading the theme” part; afterwards that part
  // is replaced if a proposal waits, and dropped if none does.
  const note = run.running ? text : afterReading(text, proposal !== null)
  const importDesign = useImportDesign(screen)
  // Called for its effect alone: it starts reading an import's canvases once that project is open.
  useImportedCanvases(screen)
  return (
    <>
      <ProjectSelect screen={screen} />
      <NewProject screen={screen} />
      <Button
        variant="quiet"
        data-tooltip="Import a Claude Design export folder as a new project"
        disabled={locked || importDesign.importing}
        onClick={() => void importDesign.run()}
      >
        {importDesign.importing ? 'Importing…' : 'Import'}
      </Button>
      {project && snapshot.projects.length > 1 && (
        <DeleteProject key={project.id} screen={screen} projectId={project.id} />
      )}
      {note && (
        <span role="status" title={note} className={styles.note}>
          {note}
        </span>
      )}
    </>
  )
}

function ProjectSelect({ screen }: { screen: DesignScreen }) {
  const { project, snapshot, locked } = screen
  const { designs } = useWorkspaceDesigns()
  const { open, opening, failure } = useOpenDesignHandoff()
  const shown = useShown()
  // Holds the id of the project being renamed, not a mere flag, so that the field can't pass to
  // another project.
  const [renaming, setRenaming] = useState<string | null>(null)
  // Set during render, so React renders again before it shows anything: once another project is
  // open, the rename is given up.
  if (renaming && renaming !== project?.id) setRenaming(null)

  const choose = async (option: string) => {
    // Asked at the moment of the choice, since the disabled state only reflects the last render.
    if (screen.isLocked()) return
    // An option such as 'design:j' yields the job 'j', which has to be opened as a project first;
    // a plain project id yields null and opens at once.
    const jobId = designOf(option)
    if (!jobId) return void screen.openProject(option)
    const projectId = await open(jobId)
    if (!projectId || !shown.current) return
    // The refresh comes before the opening so that the snapshot can list the project that the
    // hand-off has just brought. The component may go during either wait, hence the two checks.
    await screen.refresh()
    if (shown.current) void screen.openProject(projectId)
  }

  const startRenaming = () => project && !locked && !opening && setRenaming(project.id)
  const place = useDoubleClick(startRenaming)
  if (project && renaming === project.id)
    return (
      <RenameProject key={project.id} screen={screen} project={project} onClose={() => setRenaming(null)} />
    )
  return (
    <>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the select inside has the focus */}
      <span
        ref={place}
        className={styles.select}
        data-tooltip={
          waitBefore(locked, 'switching projects') ?? 'Double-click to rename this design project'
        }
        onKeyDown={press => press.key === 'F2' && startRenaming()}
      >
        <StudioSelect
          ariaLabel="Project"
          fullWidth
          placeholder="Project"
          value={opening ? optionOf(opening) : (project?.id ?? '')}
          options={projectOptions(snapshot.projects, designs)}
          disabled={locked || opening !== null}
          onChange={option => void choose(option)}
        />
      </span>
      {failure && <Alert>{failure.message}</Alert>}
    </>
  )
}

/** The first click opens the list, which takes the second one from whatever lies beneath. */
function useDoubleClick(act: () => unknown) {
  const place = useRef<HTMLSpanElement>(null)
  // Goes by the pointer's position and not by the event's target, because the second click may
  // land on the open list. As an effect event it calls the latest `act`, though the listener is
  // added only once.
  const hear = useEffectEvent(({ clientX, clientY }: globalThis.MouseEvent) => {
    const box = place.current?.getBoundingClientRect()
    if (box && clientX >= box.left && clientX <= box.right && clientY >= box.top && clientY <= box.bottom)
      act()
  })
  useEffect(() => {
    const listen = (event: globalThis.MouseEvent) => hear(event)
    // Listens on the window in the capture phase, so a handler further down that stops the event
    // can't hide it. The removal has to pass the same capture flag to match.
    window.addEventListener('dblclick', listen, true)
    return () => window.removeEventListener('dblclick', listen, true)
  }, [])
  return place
}

interface RenameProps {
  screen: DesignScreen
  project: ProjectSummary
  onClose(): void
}

function RenameProject({ screen, project, onClose }: RenameProps) {
  const [error, setError] = useState<string | null>(null)
  const shown = useShown()
  // Catches its own failure, so the field's save settles normally and the field stays open with
  // the typed name, beside the error. On success the field closes before the refresh and doesn't
  // wait for it. A blank name is let through to the bridge here.
  const rename = async (name: string) => {
    try {
      await bridge().renameProject(project.id, name)
      if (shown.current) onClose()
      await screen.refresh()
    } catch (failed) {
      setError(safeMessage(failed))
    }
  }
  return (
    <>
      <NameField
        label="Project name"
        initial={project.name}
        disabled={screen.locked}
        blank
        onSave={rename}
        onClose={onClose}
      />
      {error && <Alert>{error}</Alert>}
    </>
  )
}

const Alert = ({ children }: { children: string }) => (
  <span role="alert" className={styles.failure}>
    {children}
  </span>
)

function NewProject({ screen }: { screen: DesignScreen }) {
  const [naming, setNaming] = useState(false)
  const shown = useShown()
  // The name field stays in place, and read-only, until the new project is open. After each wait
  // it stops if the component is gone, so that a late answer doesn't switch projects. A failure
  // becomes a remark, and the field stays open for another try.
  const create = async (name: string) => {
    try {
      const { id } = await bridge().createProject(name, screen.workspaceSlug)
      if (!shown.current) return
      await screen.refresh()
      if (!shown.current) return
      await screen.openProject(id)
      if (!shown.current) return
      setNaming(false)
      // Takes the focus while the name field is still mounted; the field passes focus on to its
      // successor only if it still has it when it goes.
      screen.composer.current?.focus()
    } catch (error) {
      screen.tell({ remarks: [safeMessage(error)] })
    }
  }
  if (naming)
    return (
      <NameField
        label="Project name"
        disabled={screen.locked}
        onSave={create}
        onClose={() => setNaming(false)}
      />
    )
  return (
    <Button
      variant="quiet"
      disabled={screen.locked}
      data-tooltip={waitBefore(screen.locked, 'creating a project')}
      onClick={() => setNaming(true)}
    >
      + Project
    </Button>
  )
}

interface DeleteProps {
  screen: DesignScreen
  projectId: string
}

/** Two presses; leaving the button between them takes the first one back. */
function DeleteProject({ screen, projectId }: DeleteProps) {
  const { locked, generation } = screen
  const [armed, setArmed] = useState(false)
  const [deleting, setDeleting] = useState(false)
  const disarm = () => setArmed(false)
  const remove = async (press: MouseEvent) => {
    // A double click arms the button with its first click, and its second would land on the
    // confirming button; ignoring it keeps one quick gesture from deleting.
    if (screen.isLocked() || isDoubleClick(press)) return
    if (!armed) return setArmed(true)
    setDeleting(true)
    try {
      const isGone = await bridge().deleteProject(projectId)
      // The first project opens in its place, unless the founder has chosen another meanwhile.
      await screen.refresh()
      // The bridge can answer false without throwing, so that case is told separately from a
      // failure.
      if (!isGone) screen.tell({ remarks: ['The project was not deleted.'] })
    } catch (error) {
      screen.tell({ remarks: [safeMessage(error)] })
    } finally {
      setDeleting(false)
      disarm()
    }
  }
  // Goes on the armed button only: losing the focus or the pointer returns it to the bin icon. The
  // armed button takes the focus when it appears, so that there is a focus to lose.
  const leave = { onBlur: disarm, onPointerLeave: disarm }
  const disabled = locked || generation.busy
  if (armed)
    return (
      <Button autoFocus variant="danger" disabled={disabled} busy={deleting} onClick={remove} {...leave}>
        Delete project?
      </Button>
    )
  return (
    <IconButton
      label="Delete project"
      data-tooltip={
        waitBefore(locked, 'deleting a project') ??
        (generation.busy ? 'Stop the design turn before deleting this project' : undefined)
      }
      disabled={disabled}
      onClick={remove}
    >
      <Trash2 aria-hidden="true" />
    </IconButton>
  )
}
