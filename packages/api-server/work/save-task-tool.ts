import { randomUUID } from 'node:crypto'
import { type WorkDocument, workDocument } from '@quorvane/operating-contracts'
import { z } from 'zod'
import { conversationById, isClosed } from '../conversations/conversation.ts'
import { agentTool } from '../host-tools/agent-tool.ts'
import { knows, rememberLeft } from '../host-tools/known-version.ts'
import { initiativeIdOf, initiativeOf } from '../initiatives/own-record.ts'
import { notFound, Refusal } from '../refusal.ts'
import { canonicalJson } from '../store/canonical-json.ts'
import { idOf, madeId } from '../store/record-id.ts'
import type { Store } from '../store/store.ts'
import { requireTasks } from './named-tasks.ts'
import { saveWork } from './save-work.ts'
import { versionOf } from './task-words.ts'
import { documentOf, findWorkRow, type WorkRow } from './work-rows.ts'

const { version: _, revision: __, missionId: ___, goal: ____, ...fields } = workDocument.shape

export const saveTask = agentTool({
  name: 'save_task',
  description:
    'Add a task to the initiative, or change one by its taskId (one of no initiative, or left open by one that ended, then joins this one): what it asks for while you plan, and its status, evidence, completionSummary and deviationNote as the work goes on. Evidence is added to what is there. To write over words, name the versionId of the task that you read. Of an approved plan only status, evidence and notes can change; use propose_plan_change for the rest.',
  input: z.object({
    taskId: idOf('work_items').optional(),
    versionId: madeId.optional().describe('As it came with the task that you read, or with your last save.'),
    fields: z.strictObject(fields).partial(),
  }),
  run({ services: { store }, touch, conversation }, { taskId, versionId, fields }) {
    const workspaceId = conversation.workspace_id
    const missionId = initiativeIdOf(conversation)
    const id = taskId ?? randomUUID()
    const row = taskId ? findWorkRow(store, workspaceId, taskId) : undefined
    const isOwn = row?.mission_id === missionId
    if (taskId && (!row || !(isOwn || isFree(store, row)))) throw notFound('task')
    if (!isOwn) release(store, id)
    requireTasks(store, workspaceId, { dependencyIds: fields.dependencyIds })
    const earlier = row ? documentOf(row) : null
    const evidence = fields.evidence && withAdded(earlier?.evidence ?? [], fields.evidence)
    const saved = saveWork(store, touch, {
      workspaceId,
      id,
      fields: { ...fields, ...(evidence && { evidence }), missionId },
      by: conversation.id,
    })
    // Beside an approved plan it would be nobody’s: no Build may start for it, and the founder isn’t asked to do it.
    if (missionId && !isOwn && fields.kind !== 'opportunity' && isAgreed(store, missionId))
      throw new Refusal(
        'PRECONDITION_FAILED',
        `The plan is approved, so a new task needs the founder’s yes: propose it with propose_plan_change; all Builds of the plan wait until they decide. ${
          earlier
            ? `“${earlier.title}” itself stays on their Product board, open: tell them to set it to Cancelled there once they approved the new one.`
            : 'What the plan doesn’t need, save with the kind opportunity.'
        }${conversation.initiative_id ? '' : ' To plan all of it anew, set the stage to Discovering first.'}`,
      )
    const isKnown = !earlier || knows(store, conversation, { id, versionId: versionOf(earlier) }, versionId)
    // After it, so that an approved plan says first that it is one.
    if (!isKnown && writesOver(earlier, fields))
      throw new Refusal(
        'CONFLICT',
        `“${earlier.title}” holds words that you don’t start from. Read it with read_tasks (task ${id}), bring your change into what it says now, and save that with the versionId that comes with it.`,
      )
    // Whoever only adds to words that they haven't read doesn't know them by that.
    if (!isKnown) return { taskId: id }
    const version = versionOf(saved)
    rememberLeft(store, conversation, { id, versionId: version })
    return { taskId: id, versionId: version }
  },
})

/** It stands alone, or its initiative ended without it. */
const isFree = (store: Store, row: WorkRow) =>
  !row.mission_id || (isClosed(conversationById(store, row.mission_id)) && documentOf(row).status !== 'done')

/** The plan that held it is over. What lies below it there comes along, which nothing does that is locked. */
const release = (store: Store, id: string) =>
  store.run(
    `WITH RECURSIVE held (id, mission_id) AS (SELECT id, mission_id FROM work_items WHERE id = ?
       UNION SELECT t.id, t.mission_id FROM work_items t JOIN held h ON t.parent_id = h.id AND t.mission_id = h.mission_id)
     UPDATE work_items SET locked = 0 WHERE id IN (SELECT id FROM held)`,
    id,
  )

/** A plan was approved, and no other is in the making, which the founder would approve with all its tasks. */
const isAgreed = (store: Store, missionId: string) =>
  !!initiativeOf(store, missionId).contract_approved_at &&
  !['Discovering', 'Proposed'].includes(conversationById(store, missionId).stage)

/** How far the work is may be told by whoever does it. */
const ADDS = new Set(['status', 'evidence'])
const isEmpty = (value: unknown) => value == null || value === '' || (Array.isArray(value) && !value.length)

const writesOver = (earlier: WorkDocument, fields: Partial<WorkDocument>) =>
  Object.entries(fields).some(
    ([field, value]) =>
      !ADDS.has(field) && !isEmpty(earlier[field]) && canonicalJson(earlier[field]) !== canonicalJson(value),
  )

type Evidence = WorkDocument['evidence']

/** What the founder or another agent put there stays; the same thing under another label is one. */
export const withAdded = (earlier: Evidence, added: Evidence): Evidence => [
  ...earlier.filter(one => !added.some(({ kind, ref }) => kind === one.kind && ref === one.ref)),
  ...added,
]
