// One turn of the founder's conversation with the designer, from the request to the stored answer.
import type { GenerationResult } from '@shared/studio/generation.ts'
import type { CreatorEvent } from '../../author/index.ts'
import { redactedFailure } from '../../redaction/redact.ts'
import { quietly } from '../../workspace/files/durable.ts'
import type { WorkspaceSet } from '../../workspace/store/records.ts'
import type { WorkspaceStore } from '../../workspace/store/workspace-store.ts'
import { restoreContextWritable } from '../../workspace/tree/context-lock.ts'
import { sameSnapshot, snapshotWorkspace } from '../../workspace/tree/snapshot.ts'
import { compileTurnContext, type TurnContext } from '../context/turn-context.ts'
import { runWorkspaceLoop } from '../loop/workspace-loop.ts'
import { historyOf, storeFounderMessage } from './conversation.ts'
import { rememberTree } from './left-tree.ts'
import { loopDepsFor, loopInputFor } from './loop-inputs.ts'
import { progressOf } from './progress.ts'
import { settleTurn } from './settle-turn.ts'
import type { Say, Tell, TurnDeps } from './turn.ts'
import { turnMedium } from './turn-medium.ts'
import type { TurnRequest } from './turn-request.ts'
import { checkRequest, TurnRefused } from './turn-request.ts'
import { turnSeedOf } from './turn-seed.ts'

/** Fails with a refusal while nothing is stored yet; whatever happens later is an answer. */
export async function runGeneration(
  deps: TurnDeps,
  request: TurnRequest,
  signal: AbortSignal,
  tell: Tell,
): Promise<GenerationResult> {
  const { workspace } = deps
  const { workspaceStore: store } = workspace
  const { requestId, projectId } = request
  const workspaceRoot = store.workspacePath(projectId)
  // An author that was interrupted may have left it locked.
  restoreContextWritable(workspaceRoot)
  if (!store.readSet(projectId)) throw new TurnRefused('project_not_found')
  const checked = await checkRequest(store, request)
  const set = markedAsCode(store, request)
  const medium = turnMedium(store, set, checked.entry?.id, checked.instruction)

  const startedAt = Date.now()
  const conversation = store.readConversation(projectId)
  const say: Say = event => tell({ requestId, projectId, ...event })
  storeFounderMessage(store, projectId, checked, startedAt, request.initiativeVisualRefinement === true)
  say({ type: 'workspace-accepted' })
  say({ type: 'workspace-status', phase: 'planning', note: 'Compiling Design context' })

  const fail = (stage: string, error: string, failure: unknown): GenerationResult => {
    const message = redactedFailure(failure, { workspaceRoot })
    say({ type: 'workspace-error', stage, message })
    return { ok: false, error, message }
  }
  let context: TurnContext
  let turnSeed: ReturnType<typeof turnSeedOf>
  try {
    context = await compileTurnContext(workspace, deps.themeFor, set, request, checked)
    // After the context, which brings references up to date: an author that goes on is told of those as well.
    turnSeed = turnSeedOf(store, projectId, conversation, checked.modelId, context)
  } catch (error) {
    return fail('context', 'context_unavailable', error)
  }

  const tree = () => snapshotWorkspace(workspaceRoot, 'editable')
  const found = tree()
  let hasAnswered = false
  let isCompacted = false
  const turn = {
    ...{ request, checked, set, workspaceRoot, context, turnSeed, startedAt, signal, say },
    history: historyOf(conversation, request),
    onEvent(event: CreatorEvent) {
      isCompacted ||= event.type === 'context_compacted'
      say({ type: 'workspace-status', ...progressOf(event) })
    },
  }
  try {
    const input = await loopInputFor(deps, turn, medium)
    const result = await runWorkspaceLoop(input, loopDepsFor(deps, turn, medium))
    hasAnswered = result.kind !== 'failed'
    return settleTurn(deps, turn, result, isCompacted, tell)
  } catch (error) {
    markRecoverable(store, projectId)
    return fail('workspace_loop', 'workspace_loop_failed', error)
  } finally {
    // An author that failed before it wrote anything may not have heard what others changed, and is told again.
    if (hasAnswered || !sameSnapshot(found, tree()))
      quietly(() => rememberTree(store, projectId, checked.modelId, context))
    await context.accepted?.close()
  }
}

/** A project that first recreates a product stays one that keeps the product's own styles. */
function markedAsCode(store: WorkspaceStore, { mode, projectId }: TurnRequest): WorkspaceSet {
  const set = store.requireSet(projectId)
  if (mode !== 'code-import' || set.origin) return set
  store.writeSet({ ...set, origin: 'code' })
  return store.requireSet(projectId)
}

function markRecoverable(store: WorkspaceStore, projectId: string): void {
  try {
    store.markDraftRecoverable(projectId, 'workspace_loop')
  } catch {
    // There may be no draft.
  }
}
