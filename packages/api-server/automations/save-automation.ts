import { randomUUID } from 'node:crypto'
import {
  type AutomationConfig,
  automationConfig,
  builtInOf,
  cronOfBrief,
} from '@quorvane/operating-contracts'
import { z } from 'zod'
import { chooseModel } from '../engine-models.ts'
import { checked, Refusal } from '../refusal.ts'
import { seenRevision } from '../store/current.ts'
import { requestId } from '../store/once.ts'
import { idOf } from '../store/record-id.ts'
import { saveOnce } from '../store/save-once.ts'
import type { Store, Touch } from '../store/store.ts'
import { inWorkspace } from '../trpc.ts'
import type { WorkspaceRow } from '../workspaces/workspace.ts'
import {
  type AutomationRow,
  configOf,
  findAutomation,
  purposeOf,
  takesSignedEvents,
  touchAutomation,
} from './automation.ts'
import { newSalt, signingKey } from './event-signature.ts'
import { automationRecord } from './list-automations.ts'
import type { AutomationRecord } from './records.ts'
import { owesRun } from './rest.ts'
import { setNextRun } from './schedule.ts'
import { letGo, renewWaiting } from './waiting-runs.ts'

const EXAMPLE = {
  version: 2,
  name: 'Digest',
  engine: 'claude',
  model: 'claude-opus-5-5',
  guidance: 'Write a digest.',
  kind: 'scheduled',
  cronExpression: '0 8 * * *',
}

export const saveAutomation = inWorkspace
  .input(
    z.object({
      id: idOf('automations').optional(),
      expectedRevision: seenRevision.optional(),
      // Its ids name records of outside sources, which the run itself looks up in its own workspace.
      config: z.custom<AutomationConfig>(value => typeof value === 'object').meta({ examples: [EXAMPLE] }),
      enabled: z.boolean(),
      /** Somebody chose its agent tool, maybe the one that it would take anyway. */
      toolChosen: z.boolean().default(false),
      rotateSigningSecret: z.boolean().default(false),
      requestId,
    }),
  )
  .mutation(({ ctx, input }): { id: string; revision: number; signingSecret?: string } => {
    const { store, workspace, serverKey } = ctx
    return store.write(touch => {
      const { id, revision, issues } = saveOnce(store, workspace.id, 'saveAutomation', input, {
        id: input.id,
        expectedRevision: input.expectedRevision,
        find: id => findAutomation(store, workspace, id),
        revisionOf: row => row.revision,
        write(known) {
          const config = completed(checked(automationConfig, input.config), known && configOf(known))
          chooseModel(config.engine, config.model)
          // Nobody has seen the key of a new one whose answer got lost.
          const issues =
            takesSignedEvents(config) && (!input.id || !known?.key_salt || input.rotateSigningSecret)
          const { enabled, toolChosen } = input
          const row = writeAutomation(store, touch, workspace.id, {
            known,
            config,
            enabled,
            toolChosen,
            issues,
          })
          return { id: row.id, revision: row.revision, issues }
        },
      })
      // Made anew for a repeated request: no record holds it.
      const salt = issues && findAutomation(store, workspace, id).key_salt
      return { id, revision, ...(salt && { signingSecret: signingKey(serverKey, id, salt) }) }
    })
  })

interface Saved {
  known: AutomationRow | null
  config: AutomationConfig
  enabled: boolean
  toolChosen?: boolean
  /** A new key for its signed events, in place of the one that is known. */
  issues: boolean
}

export function writeAutomation(
  store: Store,
  touch: Touch,
  workspaceId: string,
  { known, config, enabled, toolChosen, issues }: Saved,
): AutomationRow {
  const at = store.now().toISOString()
  const row: AutomationRow = {
    id: known?.id ?? randomUUID(),
    workspace_id: workspaceId,
    config: JSON.stringify(config),
    enabled: enabled ? 1 : 0,
    revision: (known?.revision ?? 0) + 1,
    next_run_at: known?.next_run_at ?? null,
    rests_until: null,
    rests_because: null,
    owes_run: known?.owes_run ?? 0,
    tool_chosen: !known || toolChosen || hasOtherTool(configOf(known), config) ? 1 : known.tool_chosen,
    key_salt: issues ? newSalt() : takesSignedEvents(config) ? known!.key_salt : null,
    created_at: known?.created_at ?? at,
    updated_at: at,
  }
  if (known)
    store.run(
      // With another tool or model it need not wait any more.
      `UPDATE automations SET config = ?, enabled = ?, revision = ?, tool_chosen = ?, key_salt = ?, updated_at = ?,
         rests_until = NULL, rests_because = NULL WHERE id = ?`,
      row.config,
      row.enabled,
      row.revision,
      row.tool_chosen,
      row.key_salt,
      at,
      row.id,
    )
  else store.insert('automations', { ...row })
  if (!known || !staysDue(known, row, at)) setNextRun(store, row)
  else store.run('UPDATE automations SET next_run_at = min(next_run_at, ?) WHERE id = ?', at, row.id)
  if (known?.enabled && !enabled) letGo(store, touch, row)
  else if (known) renewWaiting(store, known, row)
  touchAutomation(store, touch, row)
  return row
}

const hasOtherTool = (before: AutomationConfig, after: AutomationConfig) =>
  before.engine !== after.engine || before.model !== after.model

/** Tonight's run may wait for last night's or for its tool: a change of anything but the schedule must not drop it. */
function staysDue(known: AutomationRow, row: AutomationRow, now: string) {
  const [before, after] = [configOf(known), configOf(row)]
  return (
    !!(known.enabled && row.enabled && known.next_run_at) &&
    (known.next_run_at <= now || owesRun(known)) &&
    before.kind === 'scheduled' &&
    after.kind === 'scheduled' &&
    before.cronExpression === after.cronExpression
  )
}

const FIELDS = new Set(automationConfig.options.flatMap(option => Object.keys(option.shape)))

/** Keeps what this editor doesn't know, and what an agent of ours is. */
function completed(config: AutomationConfig, known: AutomationConfig | null): AutomationConfig {
  const builtIn = known && builtInOf(known)
  if (purposeOf(config) !== (known && purposeOf(known)))
    throw new Refusal(
      'BAD_REQUEST',
      builtIn ? 'A built-in agent stays what it is.' : 'Quorvane’s built-in agents exist already.',
    )
  const unknown = Object.entries(known ?? {}).filter(([field]) => !FIELDS.has(field))
  return {
    ...Object.fromEntries(unknown),
    ...config,
    ...(builtIn && { name: known!.name }),
    // A schedule that said something else than the brief's own times would follow the wrong one.
    ...(config.kind === 'scheduled' && config.brief && { cronExpression: cronOfBrief(config.brief) }),
  } as AutomationConfig
}

export const setAutomationEnabled = inWorkspace
  .input(z.object({ id: idOf('automations'), enabled: z.boolean() }))
  .mutation(
    ({ ctx: { store, workspace }, input }): AutomationRecord =>
      store.write(touch => {
        setEnabled(store, touch, workspace, input.id, input.enabled)
        return automationRecord(store, findAutomation(store, workspace, input.id))
      }),
  )

export function setEnabled(store: Store, touch: Touch, workspace: WorkspaceRow, id: string, on: boolean) {
  const row = findAutomation(store, workspace, id)
  const enabled = on ? 1 : 0
  if (row.enabled === enabled) return
  store.run(
    'UPDATE automations SET enabled = ?, revision = revision + 1, rests_until = NULL, rests_because = NULL WHERE id = ?',
    enabled,
    row.id,
  )
  setNextRun(store, { ...row, enabled })
  if (!enabled) letGo(store, touch, row)
  touchAutomation(store, touch, row)
}
