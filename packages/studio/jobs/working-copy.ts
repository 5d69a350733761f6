// The local project in which a design goes on: the one that it was handed off from, as the founder left it, or a copy.
import { restoreWorkspaceCheckpoint } from '../workspace/checkpoints/restore.ts'
import { quietly } from '../workspace/files/durable.ts'
import { whenProjectIsFree } from '../workspace/locks/project-slot.ts'
import type { WorkspaceSet } from '../workspace/store/records.ts'
import type { WorkspaceStore } from '../workspace/store/workspace-store.ts'
import {
  acceptedDesign,
  type Design,
  handedOff,
  holdersOf,
  type PreviousHandoff,
  rebuildOnce,
} from './design-source.ts'

/** Whether a project was made from a hand-off or handed it off last; the founder may have changed it since. */
const comesFrom =
  ({ projectId, checkpoint }: PreviousHandoff) =>
  ({ id, delivered, handoff }: WorkspaceSet): boolean => {
    const design = delivered ? { projectId: id, checkpoint: delivered } : handoff
    return design?.projectId === projectId && design.checkpoint === checkpoint
  }

/** How many versions there were when the design was handed off; a copy begins with that one. */
const handedOffAt = ({ delivered = 1 }: WorkspaceSet) => delivered

/** Whether the founder made a version current that is older than the hand-off. That corrects nothing. */
const looksBack = (set: WorkspaceSet) => set.headCheckpoint !== null && set.headCheckpoint < handedOffAt(set)

/** The one that was changed last, where there are several. */
function projectOf(
  store: WorkspaceStore,
  workspaceSlug: string,
  handoff: PreviousHandoff,
): WorkspaceSet | undefined {
  const projects = store.listSets(workspaceSlug).filter(comesFrom(handoff))
  // A copy begins with its first checkpoint; one without any was never finished.
  const whole = projects.filter(({ headCheckpoint }) => headCheckpoint)
  const changed = whole.filter(set => set.headCheckpoint! > handedOffAt(set))
  return (changed.length ? changed : whole).sort((a, b) => (a.updatedAt < b.updatedAt ? 1 : -1))[0]
}

/** Opens a design for the founder: the project that was made from it before, with all that was changed since. */
export async function openHandoff(
  store: WorkspaceStore,
  { previous, title, workspaceSlug }: { workspaceSlug: string; title: string; previous: PreviousHandoff },
): Promise<string> {
  const design = handedOff(previous)
  return (
    projectOf(store, workspaceSlug, previous)?.id ??
    holdersOf(store, workspaceSlug, design).next().value?.id ??
    rebuildOnce(store, workspaceSlug, title, design)
  )
}

interface JobProject {
  id: string
  /** The project in which the founder changed the design that this one goes on from, if that stays without effect. */
  leftBehind?: string
}

/**
 * The project for an initiative's request. What a failed try left there, this one's or the former one's, goes on,
 * unless it began without what was handed off.
 */
export async function projectForJob(
  store: WorkspaceStore,
  input: {
    workspaceSlug: string
    title: string
    previous: PreviousHandoff | null
    jobId: string
    unfinishedJobId?: string | null
  },
  signal: AbortSignal,
): Promise<JobProject> {
  const { jobId, unfinishedJobId, workspaceSlug, title, previous } = input
  const projects = store
    .listSets(workspaceSlug)
    .filter(
      set => !previous || (!looksBack(set) && (beganWith(set, previous) || holdsScreens(set, previous))),
    )
  const tries = [jobId, unfinishedJobId]
  const [begun] = tries.flatMap(one => projects.filter(({ designJob }) => one && designJob === one))
  const project =
    begun ??
    (previous
      ? await projectGoingOn(store, workspaceSlug, title, previous, signal)
      : store.createSet(title, workspaceSlug))
  store.writeSet({ ...store.requireSet(project.id), designJob: jobId })
  return project
}

/** Also where a later design was saved, and its hand-off got lost. */
const beganWith = ({ id, handoff }: WorkspaceSet, { projectId, checkpoint }: PreviousHandoff) =>
  id === projectId || (handoff?.projectId === projectId && handoff.checkpoint === checkpoint)

const holdsScreens = (holder: Pick<Design, 'screens'>, { screens }: PreviousHandoff) =>
  screens.every(({ id }) => holder.screens.some(screen => screen.id === id))

/**
 * Goes on from the founder's corrections: the result is reviewed and approved as a whole. A draft is no part of them,
 * and stays where it is.
 */
async function projectGoingOn(
  store: WorkspaceStore,
  workspaceSlug: string,
  title: string,
  previous: PreviousHandoff,
  signal: AbortSignal,
): Promise<JobProject> {
  const goOnFrom = async (design: Design) => {
    for (const holder of holdersOf(store, workspaceSlug, design)) if (!holder.draft) return holder.id
    return rebuildOnce(store, workspaceSlug, title, design)
  }
  const known = projectOf(store, workspaceSlug, previous)
  if (known) {
    // The turn that works there may be such a correction.
    await whenProjectIsFree(
      store.workspacePath(known.id),
      async () => returnToHandOff(store, store.requireSet(known.id)),
      signal,
    )
    const design = acceptedDesign(store, known.id)
    const set = store.requireSet(known.id)
    if (design && !looksBack(set)) {
      if (!set.draft) return { id: known.id }
      // A copy has no history that could bring back what the founder took out.
      if (holdsScreens(design, previous)) return { id: await goOnFrom(design) }
    }
  }
  const id = await goOnFrom(handedOff(previous))
  const own = known ?? store.readSet(previous.projectId)
  const hasMovedOn = own && own.id !== id && own.headCheckpoint !== previous.checkpoint
  return { id, ...(hasMovedOn && { leftBehind: own.name }) }
}

/** A damaged version stays where it is: the hand-off itself can be opened. */
function returnToHandOff(store: WorkspaceStore, set: WorkspaceSet): void {
  if (looksBack(set) && !set.draft) quietly(() => restoreWorkspaceCheckpoint(store, set.id, handedOffAt(set)))
}
