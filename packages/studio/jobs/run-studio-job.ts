// A design that an initiative asked for, made on this device without anybody at the screen.

import { setTimeout as wait } from 'node:timers/promises'
import { failureReasons } from '@shared/studio/failure-reasons.ts'
import { CUT_OFF, designRequestId, type GenerationRequest } from '@shared/studio/generation.ts'
import { reviewWords } from '@shared/studio/review-words.ts'
import { redactedFailure } from '../redaction/redact.ts'
import type { VisualReference } from '../reference-context/visual-authority.ts'
import type { BuildHandoff } from '../turns/leaving/build-handoff.ts'
import { livePages } from '../turns/live/live-screens.ts'
import type { StudioHandlers } from '../turns/studio-handlers.ts'
import { fewNames } from '../workspace/screens/names.ts'
import type { WorkspaceStore } from '../workspace/store/workspace-store.ts'
import type { PreviousHandoff } from './design-source.ts'
import { projectForJob } from './working-copy.ts'

const HOST_NOTE =
  'Use the workspace’s own design system and the reference context that are supplied here. Don’t bring the branding of Quorvane, which runs this job, into the product.'
const LONGEST_TEXT = 20_000
const ATTEMPTS = 3
const FIRST_WAIT_MS = 500

export interface StudioJob {
  jobId: string
  workspaceSlug: string
}

export interface StudioJobContext {
  job: { title: string; prompt: string; referenceContext?: string }
  /** Who designs; the usual model unless given. */
  model?: string
  /** The hand-off that the design goes on from. */
  previous: PreviousHandoff | null
  /** The request that it goes on from, whatever came of that. */
  previousJobId?: string | null
  previousFailed?: boolean
  initiativeContext?: unknown
  companyDesign?: GenerationRequest['companyDesignContext']
  companyContext?: GenerationRequest['companyContext']
  /** Pictures of the company's design, for a device that hasn't got it. */
  visualReferences?: readonly VisualReference[]
}

export type StudioDelivery =
  | { success: true; projectId: string; summary: string; handoff: BuildHandoff }
  | { success: false; projectId?: string; summary: string; failure: string }

export interface StudioJobApi {
  context(): Promise<StudioJobContext>
  deliver(delivery: StudioDelivery): Promise<unknown>
}

export type JobOutcome = { kind: 'completed' } | { kind: 'failed'; message: string }

interface Failure {
  summary: string
  failure: string
}

class JobFailed extends Error {
  constructor(readonly told: Failure) {
    super(told.failure)
  }
}

export async function runStudioJob(
  { jobId, workspaceSlug }: StudioJob,
  { handlers, store }: { handlers: StudioHandlers; store: WorkspaceStore },
  api: StudioJobApi,
  signal: AbortSignal,
): Promise<JobOutcome> {
  const requestId = designRequestId(jobId)
  const cancel = () => handlers.cancelGeneration(requestId)
  signal.addEventListener('abort', cancel)
  let projectId: string | undefined
  let saved: number | undefined
  try {
    const { job, previous, previousJobId, previousFailed, ...context } = await api.context()
    signal.throwIfAborted()
    const project = await projectForJob(
      store,
      {
        jobId,
        // One that delivered is the hand-off.
        unfinishedJobId: previousFailed || !previous ? previousJobId : null,
        workspaceSlug,
        title: job.title,
        previous,
      },
      signal,
    )
    projectId = project.id
    const staysBehind =
      project.leftBehind &&
      `This design goes on from the version that was handed off. Later changes in the Studio project “${project.leftBehind}” are not in it.`
    // Before a turn runs there is nothing that the abort could cancel.
    signal.throwIfAborted()
    const result = await handlers.generate(
      {
        requestId,
        projectId,
        instruction: job.prompt,
        hostNote: [job.referenceContext, HOST_NOTE, staysBehind].filter(Boolean).join('\n\n'),
        initiativeVisualRefinement: true,
        ...(context.model && { model: context.model }),
        ...(context.initiativeContext !== undefined && { initiativeContext: context.initiativeContext }),
        ...(context.companyDesign && { companyDesignContext: context.companyDesign }),
        ...(context.companyContext && { companyContext: context.companyContext }),
        ...(context.visualReferences && { visualReferences: context.visualReferences }),
      },
      () => {},
    )
    if (!result.ok) {
      const screens = await livePages(store, projectId)
      const summary =
        failureReasons(result.message ?? '', screens).join('\n') || 'Native Studio generation failed.'
      // The agent that asked reads the designer's own words.
      throw new JobFailed({ summary, failure: result.message || result.error || summary })
    }
    // Nobody is here to answer; the former checkpoint is not what was asked for.
    if (result.questions) {
      const asked = 'The designer had questions that nobody could answer. Add what it needs and ask again.'
      throw new JobFailed({ summary: asked, failure: asked })
    }
    saved = store.requireSet(projectId).headCheckpoint ?? undefined
    if (saved === undefined) throw new Error('Studio did not produce an immutable checkpoint.')
    store.writeSet({ ...store.requireSet(projectId), delivered: saved })
    await deliverStudioCheckpoint(
      () => handlers.prepareBuildHandoff(projectId!, saved!),
      handoff =>
        api.deliver({
          success: true,
          projectId: projectId!,
          summary: [reviewWords(handoff.reviewSummary), leftOut(previous, handoff), staysBehind]
            .filter(Boolean)
            .join(' '),
          handoff,
        }),
    )
    return { kind: 'completed' }
  } catch (error) {
    const { summary, failure } = told(signal.aborted ? new Error(CUT_OFF) : error, projectId, saved)
    const reason = (failure || summary).slice(0, LONGEST_TEXT)
    if (!signal.aborted)
      await api
        .deliver({
          success: false,
          ...(projectId !== undefined && { projectId }),
          summary: summary.slice(0, LONGEST_TEXT),
          failure: reason,
        })
        .catch(() => {})
    return { kind: 'failed', message: reason }
  } finally {
    signal.removeEventListener('abort', cancel)
  }
}

/** Whoever approves the design must not miss a screen only later. */
function leftOut(previous: PreviousHandoff | null, { screens }: BuildHandoff): string | undefined {
  const missing = previous?.screens.filter(({ id }) => !screens.some(screen => screen.id === id)) ?? []
  return missing.length ? `No longer in the design: ${fewNames(missing.map(({ name }) => name))}.` : undefined
}

function told(error: unknown, projectId: string | undefined, saved: number | undefined): Failure {
  if (error instanceof JobFailed) return error.told
  const message = redactedFailure(error)
  if (saved === undefined) return { summary: message || 'Native Studio job failed.', failure: message }
  return {
    summary: `Studio checkpoint ${saved} was saved; handoff delivery failed. Reuse project ${projectId} before requesting changes.`,
    failure: `Saved Studio project ${projectId}, checkpoint ${saved}. Handoff delivery failed after ${ATTEMPTS} attempts: ${message}`,
  }
}

/** Every attempt sends the same bytes, so that one whose answer got lost does no harm. */
export async function deliverStudioCheckpoint<Handoff>(
  prepare: () => Promise<Handoff>,
  deliver: (handoff: Handoff) => Promise<unknown>,
): Promise<void> {
  let handoff: Handoff | undefined
  for (let attempt = 1; ; attempt++) {
    try {
      handoff ??= await prepare()
      await deliver(handoff)
      return
    } catch (error) {
      if (attempt === ATTEMPTS) throw error
      await wait(attempt * FIRST_WAIT_MS)
    }
  }
}
