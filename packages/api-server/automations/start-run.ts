// Every run is a conversation of its own; an automation works on one thing at a time.
import { builtInOf } from '@quorvane/operating-contracts'
import { beginInvestigation, touchCaseOf } from '../cases/investigation.ts'
import { createConversation } from '../conversations/open-conversation.ts'
import { Refusal } from '../refusal.ts'
import type { Store, Touch } from '../store/store.ts'
import { openRun, speak } from '../turns/speak.ts'
import { workingDirectoriesOf } from '../workspaces/working-directories.ts'
import { type AutomationRow, chosenTool, configOf } from './automation.ts'

export type Trigger = 'schedule' | 'event' | 'founder'

/** Each question that waits for the founder keeps a program open on their machine. */
const MOST_OPEN = 3

/**
 * Whether a run must wait for others to end, by the case that it is about. What an agent asked the founder, who may be
 * away for days, keeps it from that case alone, and from no brief. What the founder says about a case waits for that
 * case alone: on a morning with many letters, one look follows the other.
 */
export function isAtWork(
  store: Store,
  automationId: string,
  caseId: string | null = null,
  isFounders = false,
): boolean {
  const open = store.all<{ holds: 0 | 1 }>(
    `SELECT ${isFounders && caseId ? '' : `r.status <> 'AwaitingInput' OR`} ifnull(i.case_id = ?, 0) AS holds
     FROM automations a JOIN conversations c ON c.subject_id = a.id JOIN runs r ON r.conversation_id = c.id
       LEFT JOIN investigations i ON i.id = c.id
     WHERE a.id = ? AND r.finished_at IS NULL`,
    caseId,
    automationId,
  )
  return (!isFounders && open.length >= MOST_OPEN) || open.some(({ holds }) => holds)
}

export function requireIdle(
  store: Store,
  automationId: string,
  caseId?: string | null,
  isFounders?: boolean,
) {
  if (isAtWork(store, automationId, caseId, isFounders))
    throw new Refusal('CONFLICT', 'This agent is still at its last run. Wait until it ends, or stop it.')
}

/** Begins a run with the saved prompt as it stands now, and answers its id. */
export function startRun(
  store: Store,
  touch: Touch,
  automation: AutomationRow,
  trigger: Trigger,
  about: { eventId?: string; caseId?: string } = {},
) {
  const config = configOf(automation)
  const { name, guidance } = config
  const conversationId = createConversation(store, {
    workspaceId: automation.workspace_id,
    kind: 'observation' in config ? 'observation' : 'automation',
    title: name,
    objective: guidance,
    ...chosenTool(automation),
    subjectId: automation.id,
    // What customers report is checked against the product itself.
    ...(builtInOf(config) === 'support' && {
      workingDirectory: workingDirectoriesOf(store, automation.workspace_id)[0],
    }),
  })
  beginInvestigation(store, conversationId, about)
  touchCaseOf(store, touch, { id: conversationId, workspace_id: automation.workspace_id })
  if (about.eventId)
    store.run('UPDATE automation_events SET conversation_id = ? WHERE id = ?', conversationId, about.eventId)
  speak(store, touch, conversationId, { userId: null, content: guidance }, trigger)
  return openRun(store, conversationId)!.id
}
