import type { WorkspaceDesign } from '@quorvane/api-server'
import type { DecomposeResult, ImportResult } from '@shared/studio/generation.ts'
import type { ProjectSummary } from '@shared/studio/project.ts'
import type { SelectOption } from '../../../components/StudioSelect.tsx'
import { holds } from './hand-off.ts'

const DESIGN = 'design:'

/** The initiative's design that an option stands for; null for a project of this machine. */
export const designOf = (option: string) => (option.startsWith(DESIGN) ? option.slice(DESIGN.length) : null)
export const optionOf = (jobId: string) => DESIGN + jobId

type Project = Pick<ProjectSummary, 'id' | 'name' | 'handoff'>

/** What this machine holds, then the initiatives' designs that it doesn't hold yet. */
export function projectOptions(
  projects: readonly Project[],
  designs: readonly WorkspaceDesign[],
): SelectOption[] {
  const isHere = (design: WorkspaceDesign) => projects.some(project => holds(project, design))
  return [
    ...projects.map(({ id, name }) => ({ value: id, label: name })),
    ...designs
      .filter(design => !isHere(design))
      .map(({ jobId, title }) => ({ value: optionOf(jobId), label: title, hint: 'Initiative design' })),
  ]
}

const READING = 'reading the theme'
/** What an import's note says once its theme has been read; one that was found waits for the founder's yes. */
export const afterReading = (note: string, isProposed: boolean) =>
  note.replace(` · ${READING}`, isProposed ? ' · its look waits under “Theme”' : '')

export function importNote({ name, pages, theme, warnings }: Extract<ImportResult, { ok: true }>): string {
  const count = warnings.length
  return [
    `${name}: ${pages} ${pages === 1 ? 'page' : 'pages'}`,
    ...(theme === 'reading' ? [READING] : []),
    ...(count > 0 ? [`${count} warning(s)`] : []),
  ].join(' · ')
}

export const UNREAD_CANVASES = 'Imported canvases could not be read.'

export const canvasRemarks = ({ ok, error, warnings }: DecomposeResult): string[] =>
  ok ? warnings : [error ?? UNREAD_CANVASES]
