import type { AspectRatio } from '@quorvane/operating-contracts'
import { Film, Plus } from 'lucide-react'
import { useState } from 'react'
import { useNavigate } from 'react-router'
import { Button } from '../../components/Button.tsx'
import { FormDialog } from '../../components/FormDialog.tsx'
import { SelectField } from '../../components/fields/SelectField.tsx'
import { TextField } from '../../components/fields/TextField.tsx'
import { List } from '../../components/list/List.tsx'
import { ListRow } from '../../components/list/ListRow.tsx'
import { PageTitle } from '../../components/PageTitle.tsx'
import { Empty, ReadState } from '../../components/ReadState.tsx'
import { counted } from '../../lib/counted.ts'
import { formatDate } from '../../lib/dates.ts'
import { failureMessage } from '../../lib/errors.ts'
import { useScope } from '../../lib/scope.ts'
import { aspectOptions } from './formats.ts'
import { useCreateVideoProject, useVideoProjects } from './video.data.ts'

/** Every video project of the workspace. */
export function ProjectShelf() {
  const { projects, ...read } = useVideoProjects()
  const [creating, setCreating] = useState(false)
  const create = (
    <Button variant="primary" onClick={() => setCreating(true)}>
      <Plus aria-hidden="true" /> New project
    </Button>
  )
  return (
    <>
      <PageTitle
        title="Video studio"
        sub="Lay out scenes, choose their takes, and cut them into one video."
        right={projects.length > 0 && create}
      />
      <ReadState
        {...read}
        empty={
          projects.length === 0 && (
            <Empty action={create}>No video projects yet. A project holds a storyboard and its takes.</Empty>
          )
        }
      >
        <List label="Video projects" columns="72px 56px 104px">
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
      {creating && <NewProject onClose={() => setCreating(false)} />}
    </>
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
