import type { ConversationMessage } from '@shared/studio/project.ts'
import { isRecord } from '@shared/studio/record.ts'
import type { TurnSeed } from '../../author/index.ts'
import { workspaceChangesSinceHead } from '../../workspace/checkpoints/commit.ts'
import { headCheckpointOf } from '../../workspace/checkpoints/reads.ts'
import type { WorkspaceStore } from '../../workspace/store/workspace-store.ts'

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
): TurnSeed | undefined {
  const last = conversation.findLast(message => message.role === 'assistant' && message.receipt)?.receipt
  if (!last) return undefined
  const head = quietly(() => headCheckpointOf(store, store.requireSet(projectId)), undefined)
  const { changedPaths, reviewSummary } = head ? receiptFacts(head.receipt) : NO_FACTS
  const changedOnDisk = quietly(() => workspaceChangesSinceHead(store, projectId), [])
  return {
    changedPaths,
    pageIds: last.pageIds,
    lastReviewStatus: last.reviewStatus,
    lastReviewSummary: reviewSummary,
    ...(changedOnDisk.length && { changedOnDisk }),
  }
}
