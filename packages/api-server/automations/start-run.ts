// Every run is a conversation of its own; an automation is at one thing at a time.
import { beginInvestigation, touchCaseOf } from '../cases/investigation.ts'
import { createConversation } from '../conversations/open-conversation.ts'
import { Refusal } from '../refusal.ts'
import type { Store, Touch } from '../store/store.ts'
import { openRun, speak } from '../turns/speak.ts'
import { type AutomationRow, chosenTool, configOf } from './automation.ts'

export type Trigger = 'schedule' | 'event' | 'founder'

export const isAtWork = (store: Store, automationId: string) =>
  !!store.get(
    `SELECT 1 FROM conversations c JOIN runs r ON r.conversation_id = c.id
     WHERE c.subject_id = ? AND r.finished_at IS NULL`,
    automationId,
  )

export function requireIdle(store: Store, automationId: string) {
  if (isAtWork(store, automationId))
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
  })
  beginInvestigation(store, conversationId, about)
  touchCaseOf(store, touch, { id: conversationId, workspace_id: automation.workspace_id })
  if (about.eventId)
    store.run('UPDATE automation_events SET conversation_id = ? WHERE id = ?', conversationId, about.eventId)
  speak(store, touch, conversationId, { userId: null, content: guidance }, trigger)
  return openRun(store, conversationId)!.id
}
