import { changePlanAction, type PayloadOf, workRequirements } from '@quorvane/operating-contracts'
import { z } from 'zod'
import { conversationById, nameOf } from '../conversations/conversation.ts'
import { propose, replace } from '../decisions/propose.ts'
import { waitingOf } from '../decisions/waiting.ts'
import { agentTool } from '../host-tools/agent-tool.ts'
import { initiativeOf } from '../initiatives/own-record.ts'
import { notFound, Refusal } from '../refusal.ts'
import { idOf } from '../store/record-id.ts'
import type { Store } from '../store/store.ts'
import { archivedWith } from './archived-with.ts'
import { requireTasks } from './named-tasks.ts'
import { taskNames } from './task-words.ts'
import { documentOf, findWorkRow } from './work-rows.ts'

type PlanEdit = PayloadOf<typeof changePlanAction.type>['edits'][number]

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
    insteadOf: z
      .array(idOf('actions'))
      .default([])
      .describe(
        'The actionId of each change that you asked for and now correct. Only these then no longer wait.',
      ),
  }),
  run({ services, touch, conversation }, { summary, edits, insteadOf }) {
    const { store } = services
    const workspaceId = conversation.workspace_id
    const initiative = conversationById(store, conversation.initiative_id ?? conversation.id)
    if (!initiativeOf(store, initiative.id).contract_approved_at)
      throw new Refusal('CONFLICT', 'This plan is not approved yet, so its tasks can be changed directly.')
    const nameTask = taskNames(store)
    const current = (id: string) => {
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
    const asked = waitingOf(store, workspaceId, changePlanAction).filter(
      one => one.mission_id === initiative.id && one.proposer_id === (place.proposerId ?? null),
    )
    const corrected = asked.filter(({ id }) => insteadOf.includes(id))
    if (corrected.length < insteadOf.length)
      throw new Refusal(
        'CONFLICT',
        'Only a change that you asked for, and that still waits for the founder, can be corrected so.',
      )
    const changes: PlanEdit[] = []
    const archived: string[] = []
    const placed: Record<string, string | null> = {}
    const created: string[] = []
    for (const edit of edits) {
      if (edit.op !== 'archive') requireTasks(store, workspaceId, edit.fields, created)
      if (edit.op === 'create') {
        created.push(edit.fields.title)
        changes.push({ op: edit.op, title: edit.fields.title, changes: change(edit.fields, {}) })
        continue
      }
      const task = current(edit.taskId)
      if (edit.op === 'archive') {
        archived.push(edit.taskId)
        continue
      }
      const { taskId: recordId, fields } = edit
      changes.push({ op: edit.op, recordId, title: nameTask(recordId), changes: change(fields, task) })
      if (fields.parentId !== undefined) placed[recordId] = fields.parentId
    }
    const going = archivedWith(store, initiative.id, archived, placed)
    const goes = (id: unknown) => going.some(one => one.id === id)
    if (edits.some(edit => edit.op === 'create' && goes(edit.fields.parentId)))
      throw new Refusal('BAD_REQUEST', 'A new task can’t stand below one that this change archives.')
    for (const { id: recordId, goesWith } of going)
      changes.push({ op: 'archive', recordId, title: nameTask(recordId), goesWith })
    const proposed = propose(services, touch, place, changePlanAction, {
      summary,
      initiativeTitle: nameOf(initiative),
      edits: changes,
      titles: titlesIn(store, workspaceId, changes),
    })
    replace(store, touch, workspaceId, corrected)
    const beside = asked.filter(one => !corrected.includes(one))
    return {
      actionId: proposed.id,
      // The founder would approve the outdated one, too.
      ...(beside.length && {
        stillWaiting: beside.map(({ id: actionId, payload }) => ({ actionId, summary: payload.summary })),
        note: 'If this takes the place of one that is still waiting, ask for it again, insteadOf both.',
      }),
    }
  },
})

/** Of all the work that the changes point at: a task may stand beneath work of no initiative. */
const titlesIn = (store: Store, workspaceId: string, changes: object[]) =>
  Object.fromEntries(
    store
      .all<{ id: string }>(
        `SELECT id FROM work_items
         WHERE workspace_id = ? AND id IN (SELECT atom FROM json_tree(?)) ORDER BY rowid`,
        workspaceId,
        JSON.stringify(changes),
      )
      .map(({ id }) => [id, taskNames(store)(id)]),
  )
