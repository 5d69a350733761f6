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
import { Empty, ReadState } from '../../components/ReadState.tsx'
import { Section } from '../../components/Section.tsx'
import { Toned } from '../../components/Toned.tsx'
import { useCreativeRuns } from '../../data/creative-runs.data.ts'
import { counted } from '../../lib/counted.ts'
import { formatDate } from '../../lib/dates.ts'
import { failureMessage } from '../../lib/errors.ts'
import { useScope } from '../../lib/scope.ts'
import { aspectOptions } from './formats.ts'
import { BriefComposer } from './production/BriefComposer.tsx'
import styles from './shelf.module.css'
import { useCreateVideoProject, useVideoProjects } from './video.data.ts'

/** Productions from a brief, and the projects that founders cut themselves. */
export function ProjectShelf() {
  const navigate = useNavigate()
  const [creating, setCreating] = useState(false)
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
        <ManualProjects onCreate={() => setCreating(true)} />
      </div>
      {creating && <NewProject onClose={() => setCreating(false)} />}
    </>
  )
}

function ProductionRuns() {
  const { runs, ...read } = useCreativeRuns()
  return (
    <Section label="Production runs">
      <ReadState {...read} empty={runs.length === 0 && 'No production runs yet.'}>
        <List label="Creative runs" columns="152px">
          {runs.map(({ id, title, state, updatedAt, selectedRenderId }) => (
            <ListRow
              key={id}
              to={`/video/runs/${encodeURIComponent(id)}`}
              lead={<Clapperboard aria-hidden="true" />}
              title={title}
              detail={`${state.replaceAll('_', ' ')} · Updated ${formatDate(updatedAt)}`}
              cells={[selectedRenderId && <Toned tone="ok">Saved cut available</Toned>]}
            />
          ))}
        </List>
      </ReadState>
    </Section>
  )
}

function ManualProjects({ onCreate }: { onCreate(): void }) {
  const { projects, ...read } = useVideoProjects()
  return (
    <Section label="Manual projects">
      <ReadState
        {...read}
        empty={
          projects.length === 0 && (
            <Empty title="No manual projects yet" action={<Button onClick={onCreate}>Create project</Button>}>
              A project holds a storyboard and its takes.
            </Empty>
          )
        }
      >
        <List label="Manual video projects" columns="72px 56px 104px">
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

function NewProject({ onClose }: { onClose(): void }) {
  const navigate = useNavigate()
  const isHere = useScope()
  const { create, isPending, error } = useCreateVideoProject()
  const [title, setTitle] = useState('')
  const [aspectRatio, setAspectRatio] = useState<AspectRatio>('9:16')
  const submit = async () => {
    const stillHere = isHere()
    // A refusal stands in the form.
    const project = await create({ title: title.trim(), aspectRatio }).catch(() => null)
    if (project && stillHere()) navigate(`/video/${encodeURIComponent(project.id)}`)
  }
  return (
    <FormDialog
      title="New video project"
      submitLabel="Create project"
      busyLabel="Creating…"
      incomplete={!title.trim()}
      changed={Boolean(title.trim())}
      busy={isPending}
      error={error && failureMessage(error, 'The project could not be created.')}
      onSubmit={() => void submit()}
      onClose={onClose}
    >
      <TextField
        label="Project name"
        placeholder="Name your video"
        maxLength={160}
        autoFocus
        value={title}
        onChange={event => setTitle(event.target.value)}
      />
      <SelectField
        label="Format"
        value={aspectRatio}
        options={aspectOptions}
        onChange={value => setAspectRatio(value as AspectRatio)}
      />
    </FormDialog>
  )
}
