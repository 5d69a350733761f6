import { initiativeBuilds } from '../builds/initiative-builds.ts'
import { type ConversationRow, nameOf } from '../conversations/conversation.ts'
import { linksOf } from '../conversations/links.ts'
import { queuedOf } from '../conversations/queue.ts'
import type { EngineOptions, MissionLink } from '../conversations/records.ts'
import { surfaceOf } from '../conversations/room.ts'
import { toldOf } from '../conversations/transcript.ts'
import { ledgerOf } from '../decisions/actions.ts'
import { openPromptsOf } from '../decisions/prompts.ts'
import type { Store } from '../store/store.ts'
import { currentRun } from '../turns/current-run.ts'
import { intakeCompletedAt } from '../workspaces/intake.ts'
import { contractOf, initiativeOf } from './own-record.ts'
import type { ClosingReview, MissionRecord } from './records.ts'
import { setupItems } from './setup-items.ts'

export function missionRecord(store: Store, row: ConversationRow, knownUntil?: string): MissionRecord {
  const own = initiativeOf(store, row.id)
  const decisions = ledgerOf(store, row.id)
  const links = linksOf(store, row.id)
  return {
    id: row.id,
    title: nameOf(row),
    objective: row.objective,
    outcome: row.outcome,
    stage: row.stage,
    createdAt: row.created_at,
    updatedAt: row.updated_at,
    ...toldOf(store, row.id, knownUntil),
    run: currentRun(store, row.id),
    contract: contractOf(own),
    contractApprovedAt: own.contract_approved_at,
    nonGoals: JSON.parse(own.non_goals) as string[],
    decisions,
    artifacts: [...documentsOf(store, row.id), ...links.filter(isLinkedRecord).map(asArtifact)],
    links,
    pendingActionCount: decisions.filter(action => action.status === 'Pending').length,
    pendingPrompts: openPromptsOf(store, row.id),
    queued: queuedOf(store, row.id),
    builds: initiativeBuilds(store, row.id),
    setup: setupItems(store, row.id),
    closingReview: own.closing_review ? (JSON.parse(own.closing_review) as ClosingReview) : null,
    engineOptions: engineOptions(store, row),
  }
}

const engineOptions = (store: Store, row: ConversationRow): EngineOptions => ({
  model: row.model,
  effort: row.effort,
  surface: surfaceOf(row.kind),
  intakeCompletedAt: intakeCompletedAt(store, row.id),
  workingDirectory: row.working_directory,
  buildWorkingDirectory: row.working_directory,
})

const isLinkedRecord = ({ kind }: MissionLink) => kind === 'support_case' || kind === 'sales_record'
const asArtifact = ({ ref, title }: MissionLink) => ({ id: ref, title: title ?? '' })

const documentsOf = (store: Store, conversationId: string) =>
  store.all<{ id: string; title: string }>(
    `SELECT DISTINCT a.id, a.title FROM links l JOIN artifacts a ON a.id = l.ref
     WHERE l.conversation_id = ? ORDER BY a.rowid`,
    conversationId,
  )
