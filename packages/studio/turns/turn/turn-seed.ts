import type { ConversationMessage } from '@shared/studio/project.ts'
import { isRecord } from '@shared/studio/record.ts'
import type { TurnSeed } from '../../author/index.ts'
import { workspaceChangesSinceHead } from '../../workspace/checkpoints/commit.ts'
import { headCheckpointOf } from '../../workspace/checkpoints/reads.ts'
import type { WorkspaceStore } from '../../workspace/store/workspace-store.ts'
import type { ContextTexts } from '../context/context-files.ts'
import { liveScreens } from '../live/live-screens.ts'
import { changesSinceTurn } from './left-tree.ts'

interface ReceiptFacts {
  changedPaths: string[]
  reviewSummary: string | null
}
const NO_FACTS: ReceiptFacts = { changedPaths: [], reviewSummary: null }

/** What a checkpoint's receipt tells of the turn that made it; other checkpoints have receipts of other kinds. */
export function receiptFacts(receipt: string): ReceiptFacts {
  let parsed: unknown
  try {
    parsed = JSON.parse(receipt)
  } catch {
    return NO_FACTS
  }
  if (!isRecord(parsed)) return NO_FACTS
  const { changedPaths, review } = parsed
  const isList = Array.isArray(changedPaths) && changedPaths.every(path => typeof path === 'string')
  const summary = isRecord(review) && typeof review.summary === 'string' ? review.summary.trim() : ''
  return { changedPaths: isList ? changedPaths : [], reviewSummary: summary || null }
}

const quietly = <T>(read: () => T, otherwise: T): T => {
  try {
    return read()
  } catch {
    return otherwise
  }
}

/** What happened since the author's last turn; nothing before its first. */
export function turnSeedOf(
  store: WorkspaceStore,
  projectId: string,
  conversation: readonly ConversationMessage[],
  modelId: string,
  context: ContextTexts,
): TurnSeed | undefined {
  const last = conversation.findLast(message => message.role === 'assistant' && message.receipt)?.receipt
  if (!last) return undefined
  const { pageIds, reviewStatus } = last
  const since = quietly(() => changesSinceTurn(store, projectId, modelId, context), undefined)
  const changedOnDisk = since?.paths ?? quietly(() => workspaceChangesSinceHead(store, projectId), [])
  const shown = quietly(() => liveScreens(store, projectId).map(({ id }) => id), pageIds)
  const head = quietly(() => headCheckpointOf(store, store.requireSet(projectId)), undefined)
  // The version that the founder went back to tells of another turn.
  const isOwnHead = !since || since.head === (head?.n ?? null)
  const { changedPaths, reviewSummary } = isOwnHead
    ? receiptFacts(head?.receipt ?? '')
    : { changedPaths: changedOnDisk, reviewSummary: null }
  return {
    changedPaths,
    // A turn that was stopped tells of no pages, but left what it had.
    pageIds: isOwnHead && pageIds.length ? pageIds.filter(id => shown.includes(id)) : shown,
    lastReviewStatus: reviewStatus,
    lastReviewSummary: reviewSummary,
    ...(changedOnDisk.length && { changedOnDisk }),
  }
}
