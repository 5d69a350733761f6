import { randomUUID } from 'node:crypto'
import { workDocument } from '@quorvane/operating-contracts'
import { z } from 'zod'
import { agentTool } from '../host-tools/agent-tool.ts'
import { notFound } from '../refusal.ts'
import { idOf } from '../store/record-id.ts'
import { saveWork } from './save-work.ts'
import { findWorkRow } from './work-rows.ts'

const { version: _, revision: __, missionId: ___, goal: ____, ...fields } = workDocument.shape

export const saveTask = agentTool({
  name: 'save_task',
  description:
    'Add a task to the initiative, or change one by its taskId: what it asks for while you plan, and its status, evidence, completionSummary and deviationNote as the work goes on. Of an approved plan only the latter can change; use propose_plan_change for the rest.',
  input: z.object({ taskId: idOf('work_items').optional(), fields: z.strictObject(fields).partial() }),
  run({ services: { store }, touch, conversation }, { taskId, fields }) {
    const workspaceId = conversation.workspace_id
    const missionId = conversation.initiative_id ?? conversation.id
    if (taskId && findWorkRow(store, workspaceId, taskId)?.mission_id !== missionId) throw notFound('task')
    const id = taskId ?? randomUUID()
    const change = { workspaceId, id, fields: { ...fields, missionId }, by: conversation.id }
    const { revision } = saveWork(store, touch, change)
    return { taskId: id, revision }
  },
})
