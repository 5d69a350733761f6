import { StudioSelect } from '../../../components/StudioSelect.tsx'
import type { DesignScreen } from '../design-screen.ts'

export const ProjectControls = ({ screen }: { screen: DesignScreen }) => (
  <StudioSelect
    ariaLabel="Project"
    placeholder="Project"
    value={screen.project?.id ?? ''}
    options={screen.snapshot.projects.map(({ id, name }) => ({ value: id, label: name }))}
    disabled={screen.locked}
    onChange={id => screen.isLocked() || screen.openProject(id)}
  />
)
