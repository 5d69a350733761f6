import type { StudioSettings, StudioSnapshot } from '@shared/studio/generation.ts'
import { MEDIA } from '@shared/studio/media.ts'
import { projectToOpen } from '@shared/studio/open-project.ts'
import type { ProjectSummary, WorkspaceDraft, WorkspacePageEntry } from '@shared/studio/project.ts'
import type { ThemeSnapshot } from '@shared/studio/theme.ts'
import { z } from 'zod'
import { currentStudioModel, NATIVE_STUDIO_MODEL_DESCRIPTORS } from '../../author/index.ts'
import { redactedFailure } from '../../redaction/redact.ts'
import { pendingCanvases } from '../../workspace/canvases/pending.ts'
import { isProjectBusy } from '../../workspace/locks/project-slot.ts'
import type { DamagedProject } from '../../workspace/store/damaged-projects.ts'
import type { WorkspaceSet } from '../../workspace/store/records.ts'
import type { WorkspaceStore } from '../../workspace/store/workspace-store.ts'
import { livePages } from '../live/live-screens.ts'
import type { StudioWorkspace } from '../studio-workspace.ts'

export const UNTITLED_PROJECT = 'Untitled project'

/** On a full disk, nothing could note how the turn ended that left it open. */
const draftOf = (store: WorkspaceStore, { draft, id }: WorkspaceSet): WorkspaceDraft | null =>
  draft?.status === 'editing' && !isProjectBusy(store.workspacePath(id))
    ? { ...draft, status: 'recoverable', lastErrorStage: 'workspace_loop' }
    : draft

export function listedProject(store: WorkspaceStore, set: WorkspaceSet): ProjectSummary {
  const { id, name, origin, handoff, createdAt, updatedAt, reviewStatus, headCheckpoint } = set
  return {
    id,
    name,
    ...(origin && { origin }),
    ...(handoff && { handoff }),
    createdAt,
    updatedAt,
    reviewStatus,
    draft: draftOf(store, set),
    headCheckpoint,
  }
}

export const summaryOf = (store: WorkspaceStore, set: WorkspaceSet): ProjectSummary => ({
  ...listedProject(store, set),
  ...(set.origin === 'import' && { canvasesPending: pendingCanvases(store.workspacePath(set.id)).length }),
})

const damagedSummary = ({ lastCheckpoint, ...project }: DamagedProject): ProjectSummary => ({
  ...project,
  reviewStatus: 'unreviewed',
  draft: null,
  headCheckpoint: lastCheckpoint,
  damaged: true,
})

/**
 * Everything that the Design screen opens with; a workspace without a project gets one. The screen asks after each file
 * that a turn writes, and names its project, so that of the others only the list is read.
 */
export async function readSnapshot(
  workspace: StudioWorkspace,
  theme: ThemeSnapshot,
  readyModel: () => Promise<string>,
  refreshHarness: (projectId: string) => void,
  projectId: string | null | undefined,
): Promise<StudioSnapshot> {
  const { studioStore, workspaceSlug, workspaceStore: store } = workspace
  const damaged = store.listDamagedSets()
  const found = store.listSets().filter(set => !damaged.some(({ id }) => id === set.id))
  const sets = found.length ? found : [store.createSet(UNTITLED_PROJECT, workspaceSlug)]
  const models = NATIVE_STUDIO_MODEL_DESCRIPTORS
  const { activeProject, model: chosen } = studioSettings(studioStore.readSettings({}))
  const open = projectToOpen([...sets, ...damaged], projectId, activeProject)!
  const wanted = projectId === undefined ? sets : sets.filter(({ id }) => id === open.id)
  for (const { id, origin } of wanted) if (origin === 'import') refreshHarness(id)
  const [model, ...pages] = await Promise.all([
    models.find(({ id }) => id === chosen)?.id ?? readyModel(),
    ...wanted.map(async ({ id }) => [id, await pagesOf(store, id)] as const),
  ])
  // The founder may have deleted one meanwhile.
  const left = sets.flatMap(({ id }) => store.readSet(id) ?? [])
  return {
    projects: [
      ...left.map(set => (wanted.some(({ id }) => id === set.id) ? summaryOf : listedProject)(store, set)),
      ...damaged.map(damagedSummary),
    ],
    pages: Object.fromEntries([...damaged.map(({ id }) => [id, []]), ...pages]),
    model,
    settings: studioSettings(studioStore.readSettings({})),
    models: [...models],
    media: Object.values(MEDIA).map(({ id, label, width }) => ({ id, label, width })),
    theme,
    ready: models.length > 0,
  }
}

/** A project whose history is damaged doesn't keep the others from opening. */
async function pagesOf(store: WorkspaceStore, projectId: string): Promise<WorkspacePageEntry[]> {
  try {
    return await livePages(store, projectId)
  } catch (error) {
    console.warn(`[studio] The pages of ${projectId} could not be listed: ${redactedFailure(error)}`)
    return []
  }
}

const text = z.string().optional().catch(undefined)
const savedSettings = z.object({
  model: text.transform(model => model && currentStudioModel(model)),
  effort: text,
  medium: text,
  activeProject: text,
  activePages: z.record(z.string(), z.string()).optional().catch(undefined),
  keptLooks: z.record(z.string(), z.string()).optional().catch(undefined),
})

/** The saved settings that are of the right kind. */
export const studioSettings = (saved: unknown): StudioSettings =>
  Object.fromEntries(Object.entries(savedSettings.parse(saved)).filter(([, value]) => value !== undefined))
