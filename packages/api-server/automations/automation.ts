import { type AutomationConfig, builtInOf } from '@quorvane/operating-contracts'
import type { ConversationRow } from '../conversations/conversation.ts'
import { notFound } from '../refusal.ts'
import { owned } from '../store/owned.ts'
import type { Store, Touch } from '../store/store.ts'
import type { WorkspaceRow } from '../workspaces/workspace.ts'

export interface AutomationRow {
  id: string
  workspace_id: string
  /** `AutomationConfig` as JSON, with whatever fields other editors added. */
  config: string
  enabled: 0 | 1
  /** Of what the founder sets. */
  revision: number
  next_run_at: string | null
  /** When its agent tool may serve again; see `rest.ts`. */
  rests_until: string | null
  /** What the device said of that tool. */
  rests_because: string | null
  /** A scheduled run was given back: it is made up for as soon as the tool serves again. */
  owes_run: 0 | 1
  /** Until somebody chose the agent tool of a built-in agent, each run takes one that is ready. */
  tool_chosen: 0 | 1
  /** From which the key of its signed events is made; none when it takes none. */
  key_salt: string | null
  created_at: string
  updated_at: string
}

/** Observations are automations with a screen and procedures of their own. */
export const IS_AUTOMATION = `json_extract(a.config, '$.observation') IS NULL`

export const configOf = (row: Pick<AutomationRow, 'config'>) => JSON.parse(row.config) as AutomationConfig

/** None where nobody chose it. */
export function chosenTool(row: AutomationRow) {
  const { engine, model } = configOf(row)
  return row.tool_chosen ? { engine, model } : null
}

/** Which of the built-in agents it is; of two that write briefs one does each day and one each week. */
export const purposeOf = (config: AutomationConfig) =>
  builtInOf(config) === 'brief' && config.kind === 'scheduled' ? config.brief!.cadence : builtInOf(config)

/** The automation that a conversation is a run of. */
export const automationOf = (store: Store, { subject_id }: Pick<ConversationRow, 'subject_id'>) =>
  store.get<AutomationRow>('SELECT * FROM automations WHERE id = ?', subject_id)

export function findAutomation(store: Store, workspace: WorkspaceRow, id: string): AutomationRow {
  const row = owned<AutomationRow>(store, workspace.owner_id, 'automations', id)
  if (row.workspace_id !== workspace.id || 'observation' in configOf(row)) throw notFound('automation')
  return row
}

/** An automation shows in its own list and in the initiatives that prepared it. */
export function touchAutomation(
  store: Store,
  touch: Touch,
  { id, workspace_id: workspaceId }: AutomationRow,
) {
  touch({ workspaceId, entity: 'automation_run', id })
  for (const initiative of store.all<{ id: string }>(
    `SELECT conversation_id id FROM links WHERE workspace_id = ? AND kind = 'automation' AND ref = ?`,
    workspaceId,
    id,
  ))
    touch({ workspaceId, entity: 'mission', id: initiative.id })
}

/** An outside system's own events; those of support sources come through their connection. */
export const takesSignedEvents = (config: AutomationConfig) =>
  config.kind === 'reactive' && !config.connectionId && builtInOf(config) === null
