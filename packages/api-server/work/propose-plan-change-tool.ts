import { changePlanAction, workRequirements } from '@quorvane/operating-contracts'
import { z } from 'zod'
import { conversationById, nameOf } from '../conversations/conversation.ts'
import { propose } from '../decisions/propose.ts'
import { agentTool } from '../host-tools/agent-tool.ts'
import { initiativeOf } from '../initiatives/own-record.ts'
import { notFound, Refusal } from '../refusal.ts'
import { idOf } from '../store/record-id.ts'
import type { Store } from '../store/store.ts'
import { documentOf, findWorkRow } from './work-rows.ts'

const requirements = z.strictObject(workRequirements.partial().shape)
const taskId = idOf('work_items')

export const proposePlanChange = agentTool({
  name: 'propose_plan_change',
  description:
    'Ask the founder to change the approved plan: what a task asks for, a new task, or one that is no longer needed. All edits apply together, exactly as proposed, or not at all.',
  input: z.object({
    summary: z.string().trim().min(1).max(2000).describe('What changes and why, for the founder.'),
    edits: z
      .array(
        z.discriminatedUnion('op', [
          z.object({ op: z.literal('update'), taskId, fields: requirements }),
          z.object({ op: z.literal('create'), fields: requirements.required({ title: true }) }),
          z.object({ op: z.literal('archive'), taskId }),
        ]),
      )
      .min(1)
      .max(100),
  }),
  run({ services, touch, conversation }, { summary, edits }) {
    const { store } = services
    const workspaceId = conversation.workspace_id
    const initiative = conversationById(store, conversation.initiative_id ?? conversation.id)
    if (!initiativeOf(store, initiative.id).contract_approved_at)
      throw new Refusal('CONFLICT', 'This plan is not approved yet, so its tasks can be changed directly.')
    const task = (id: string) => {
      const row = findWorkRow(store, workspaceId, id)
      if (row?.mission_id !== initiative.id) throw notFound('task')
      return documentOf(row)
    }
    const change = (fields: object, before: Record<string, unknown>) =>
      Object.fromEntries(
        Object.entries(fields).map(([field, after]) => [field, { before: before[field] ?? null, after }]),
      )
    const place = {
      workspaceId,
      missionId: initiative.id,
      ...(conversation.initiative_id && { proposerId: conversation.id }),
    }
    const changes = edits.map(edit => {
      if (edit.op === 'create')
        return { op: edit.op, title: edit.fields.title, changes: change(edit.fields, {}) }
      const current = task(edit.taskId)
      const named = { recordId: edit.taskId, title: current.title }
      return edit.op === 'archive'
        ? { op: edit.op, ...named }
        : { op: edit.op, ...named, changes: change(edit.fields, current) }
    })
    const proposed = propose(services, touch, place, changePlanAction, {
      summary,
      initiativeTitle: nameOf(initiative),
      edits: changes,
      titles: titlesIn(store, workspaceId, changes),
    })
    return { actionId: proposed.id }
  },
})

/** Of all the work that the changes point at: a task may stand beneath work of no initiative. */
const titlesIn = (store: Store, workspaceId: string, changes: object[]) =>
  Object.fromEntries(
    store
      .all<{ id: string; title: string }>(
        `SELECT id, json_extract(document, '$.title') AS title FROM work_items
         WHERE workspace_id = ? AND id IN (SELECT atom FROM json_tree(?)) ORDER BY rowid`,
        workspaceId,
        JSON.stringify(changes),
      )
      .map(task => [task.id, task.title]),
  )
