import { startBuildAction } from '@quorvane/operating-contracts'
import { conversationById } from '../conversations/conversation.ts'
import { executor } from '../decisions/executor.ts'
import { Refusal } from '../refusal.ts'
import { requireWanted } from '../work/plan.ts'
import { documentOf, findWorkRow } from '../work/work-rows.ts'
import { briefOf } from './brief.ts'
import { mayBegin, waitsFor } from './may-begin.ts'
import { buildById } from './own-record.ts'
import { startBuild } from './start-build.ts'

export const buildStarter = executor(startBuildAction, {
  local({ services, accountId, touch, action }, { workItemId, title, workingDirectory, design, ...brief }) {
    const row = findWorkRow(services.store, action.workspace_id, workItemId)
    const task = row && documentOf(row)
    if (!task || Object.entries({ title, ...brief }).some(([field, text]) => task[field] !== text))
      throw new Refusal('CONFLICT', 'This task changed since the Build was proposed. Ask for a new proposal.')
    requireWanted(task)
    if (task.executor === 'founder')
      throw new Refusal('CONFLICT', 'The plan gives this task to you since the Build was proposed.')
    const id = startBuild(services, touch, {
      workspaceId: action.workspace_id,
      accountId,
      title,
      objective: briefOf(task),
      initiative: action.mission_id ? conversationById(services.store, action.mission_id) : null,
      taskId: workItemId,
      designId: design?.id,
      workingDirectory: workingDirectory ?? undefined,
      mustRun: true,
    })
    const build = buildById(services.store, id)
    if (mayBegin(services.store, build)) return 'The Build has started.'
    const before = waitsFor(services.store, build)
    return before.length
      ? `The Build begins by itself once this is done: ${before.join('; ')}.`
      : 'The Build begins by itself once you have decided on the change of the plan.'
  },
})
