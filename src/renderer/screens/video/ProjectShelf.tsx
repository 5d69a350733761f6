import type { AspectRatio } from '@quorvane/operating-contracts'
import { Clapperboard, Film, Plus } from 'lucide-react'
import { useState } from 'react'
import { useNavigate } from 'react-router'
import { Button, LinkButton } from '../../components/Button.tsx'
import { FormDialog } from '../../components/FormDialog.tsx'
import { SelectField } from '../../components/fields/SelectField.tsx'
import { TextField } from '../../components/fields/TextField.tsx'
import { List } from '../../components/list/List.tsx'
import { ListRow } from '../../components/list/ListRow.tsx'
import { PageTitle } from '../../components/PageTitle.tsx'
import { Empty, Failed, ReadState } from '../../components/ReadState.tsx'
import { Section } from '../../components/Section.tsx'
import { Toned } from '../../components/Toned.tsx'
import { useCreativeRuns } from '../../data/creative-runs.data.ts'
import { ownDrafts, useOwnDraft } from '../../data/drafts/own-drafts.ts'
import { counted } from '../../lib/counted.ts'
import { formatDate } from '../../lib/dates.ts'
import { failureMessage } from '../../lib/errors.ts'
import { useScope } from '../../lib/scope.ts'
import { aspectOptions } from './formats.ts'
import { BriefComposer } from './production/BriefComposer.tsx'
import { RunWords } from './production/RunWords.tsx'
import styles from './shelf.module.css'
import { useCreateVideoProject, useVideoProjects } from './video.data.ts'

/** Productions from a brief, and the projects that founders cut themselves. */
export function ProjectShelf() {
  const navigate = useNavigate()
  const [creating, setCreating] = useState(false)
  const project = useNewProject()
  return (
    <>
      <PageTitle
        title="Video studio"
        right={
          <>
            <LinkButton to="/assets">Assets</LinkButton>
            <Button onClick={() => setCreating(true)}>
              <Plus aria-hidden="true" /> Manual project
            </Button>
          </>
        }
      />
      <div className={styles.shelf}>
        <BriefComposer onCreated={runId => navigate(`/video/runs/${encodeURIComponent(runId)}`)} />
        <ProductionRuns />
        <ManualProjects refused={creating ? null : project.error} onCreate={() => setCreating(true)} />
      </div>
      {creating && <NewProject project={project} onClose={() => setCreating(false)} />}
    </>
  )
}

function ProductionRuns() {
  const { runs, ...read } = useCreativeRuns()
  return (
    <Section
      label="Production runs"
      name="Creative runs"
      right={<span className={styles.note}>Saved briefs, candidates and final cuts</span>}
    >
      <ReadState
        {...read}
        empty={runs.length === 0 && 'No production runs yet.'}
        skeleton={{ label: 'Loading production runs…' }}
      >
        <List columns="152px">
          {runs.map(({ id, title, state, updatedAt, selectedRenderId }) => (
            <ListRow
              key={id}
              to={`/video/runs/${encodeURIComponent(id)}`}
              lead={<Clapperboard aria-hidden="true" />}
              title={title}
              detail={
                <>
                  <RunWords state={state}>{state.replaceAll('_', ' ')}</RunWords> · Updated{' '}
                  {formatDate(updatedAt)}
                </>
              }
              cells={[selectedRenderId && <Toned tone="ok">Saved cut available</Toned>]}
            />
          ))}
        </List>
      </ReadState>
    </Section>
  )
}

function ManualProjects({ refused, onCreate }: { refused: string | null; onCreate(): void }) {
  const { projects, ...read } = useVideoProjects()
  return (
    <Section label="Manual projects" name="Manual video projects">
      {refused && <Failed error={refused} />}
      <ReadState
        {...read}
        skeleton={{ label: 'Loading video projects…' }}
        empty={
          projects.length === 0 && (
            <Empty title="No manual projects yet" action={<Button onClick={onCreate}>Create project</Button>}>
              A project holds a storyboard and its takes.
            </Empty>
          )
        }
      >
        <List columns="72px 56px 104px">
          {projects.map(({ id, title, sceneCount, aspectRatio, updatedAt }) => (
            <ListRow
              key={id}
              to={`/video/${encodeURIComponent(id)}`}
              lead={<Film aria-hidden="true" />}
              title={title || 'Untitled video'}
              cells={[counted(sceneCount, 'scene'), aspectRatio, `Edited ${formatDate(updatedAt)}`]}
            />
          ))}
        </List>
      </ReadState>
    </Section>
  )
}

const START = { title: '', aspectRatio: '9:16' as AspectRatio }
const newProjects = ownDrafts<typeof START>('qv:new-video')

function useNewProject() {
  const { create, isPending, error } = useCreateVideoProject()
  const draft = useOwnDraft(newProjects, 'new')
  const entered = draft.value ?? START
  const { title, aspectRatio } = entered
  return {
    ...entered,
    change: (fields: Partial<typeof START>) => draft.write({ ...entered, ...fields }),
    busy: isPending,
    error: error && failureMessage(error, 'The project could not be created.'),
    // A refusal is told by `error`.
    async create() {
      const sent = draft.capture()
      const made = await create({ title: title.trim(), aspectRatio }).catch(() => null)
      if (made) sent.clearIfUnchanged()
      return made
    },
  }
}

function NewProject({ project, onClose }: { project: ReturnType<typeof useNewProject>; onClose(): void }) {
  const navigate = useNavigate()
  const isHere = useScope()
  const submit = async () => {
    const stillHere = isHere()
    const made = await project.create()
    if (made && stillHere()) navigate(`/video/${encodeURIComponent(made.id)}`)
  }
  return (
    <FormDialog
      title="New video project"
      submitLabel="Create project"
      busyLabel="Creating…"
      incomplete={!project.title.trim()}
      busy={project.busy}
      error={project.error}
      onSubmit={() => void submit()}
      onClose={onClose}
    >
      <TextField
        label="Project name"
        placeholder="Name your video"
        maxLength={160}
        required
        autoFocus
        value={project.title}
        onChange={event => project.change({ title: event.target.value })}
      />
      <SelectField
        label="Format"
        ariaLabel="New video format"
        value={project.aspectRatio}
        options={aspectOptions}
        onChange={value => project.change({ aspectRatio: value as AspectRatio })}
      />
    </FormDialog>
  )
}
