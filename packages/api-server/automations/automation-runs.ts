// The founder starts a run, follows it, adds to it and stops it.
import type { AutomationConfig } from '@quorvane/operating-contracts'
import { z } from 'zod'
import { findCase } from '../cases/case.ts'
import { caseOf } from '../cases/investigation.ts'
import { type ConversationRow, conversationById } from '../conversations/conversation.ts'
import { openPromptsOf } from '../decisions/prompts.ts'
import { notFound } from '../refusal.ts'
import { hindrance } from '../runner/hindrance.ts'
import { once, requestId } from '../store/once.ts'
import { owned } from '../store/owned.ts'
import { idOf } from '../store/record-id.ts'
import type { Store } from '../store/store.ts'
import { inWorkspace } from '../trpc.ts'
import type { RunRow } from '../turns/run.ts'
import { openRun, speak, startTurn } from '../turns/speak.ts'
import { stopTurns } from '../turns/stop-turns.ts'
import type { WorkspaceRow } from '../workspaces/workspace.ts'
import { type AutomationRow, automationOf, chosenTool, configOf, findAutomation } from './automation.ts'
import type { AutomationConversation } from './records.ts'
import { owesRun, takeAgain } from './rest.ts'
import { runsOf } from './run-record.ts'
import { requireIdle, startRun } from './start-run.ts'

export const runAutomation = inWorkspace
  .input(z.object({ id: idOf('automations'), caseId: idOf('cases').optional(), requestId }))
  .mutation(({ ctx: { store, workspace }, input }): { runId: string } =>
    store.write(touch =>
      once(store, workspace.id, 'runAutomation', input, () => {
        const automation = findAutomation(store, workspace, input.id)
        const caseId = input.caseId && findCase(store, workspace.id, input.caseId).id
        requireIdle(store, automation.id, caseId)
        const trigger = !caseId && owesRun(automation) ? 'schedule' : 'founder'
        return { runId: startRun(store, touch, automation, trigger, { caseId }) }
      }),
    ),
  )

/** By any of its runs; earlier briefs name a conversation only by its own id. */
const inRun = inWorkspace
  .input(z.object({ runId: idOf('runs', 'conversations') }))
  .use(({ ctx, input, next }) => next({ ctx: runOf(ctx.store, ctx.workspace, input.runId) }))

function runOf(store: Store, workspace: WorkspaceRow, id: string) {
  const known = store.get<{ conversation_id: string }>('SELECT conversation_id FROM runs WHERE id = ?', id)
  const conversationId = known ? owned<RunRow>(store, workspace.owner_id, 'runs', id).conversation_id : id
  const conversation = conversationById(store, conversationId)
  const automation = conversation && automationOf(store, conversation)
  if (automation?.workspace_id !== workspace.id) throw notFound('run')
  return { conversation, automation }
}

export const getAutomationConversation = inRun.query(
  ({ ctx: { store, runners, account, conversation, automation } }): AutomationConversation => ({
    automation: { id: automation.id, config: withTool(automation, conversation) },
    conversationId: conversation.id,
    caseId: caseOf(store, conversation),
    prompts: openPromptsOf(store, conversation.id),
    runs: runsOf(store, conversation, !hindrance(runners.deviceOf(account.id, conversation))),
  }),
)

/** Where nobody chose its agent tool, the one that is ready works. */
const withTool = (automation: AutomationRow, { engine, model }: ConversationRow): AutomationConfig => ({
  ...configOf(automation),
  ...(chosenTool(automation) ?? { engine, model }),
})

export const replyToAutomation = inRun
  .input(z.object({ message: z.string().trim().min(1, 'Write something first.').max(12_000), requestId }))
  .mutation(({ ctx: { store, account, conversation, automation }, input }): { runId: string } =>
    store.write(touch =>
      once(store, conversation.workspace_id, 'replyToAutomation', input, () => {
        if (!openRun(store, conversation.id))
          requireIdle(store, automation.id, caseOf(store, conversation), true)
        const trigger = takeAgain(store, automation, conversation.id) ?? 'founder'
        speak(store, touch, conversation.id, { userId: account.id, content: input.message }, trigger)
        // Beside a look at another customer's case.
        if (!openRun(store, conversation.id)) startTurn(store, touch, conversation, trigger)
        return { runId: openRun(store, conversation.id)!.id }
      }),
    ),
  )

export const cancelAutomationRun = inRun.mutation(({ ctx: { store, conversation } }): void =>
  store.write(touch => stopTurns(store, touch, conversation.id, 'founder')),
)
