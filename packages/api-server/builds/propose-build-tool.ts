import { startBuildAction } from '@quorvane/operating-contracts'
import { z } from 'zod'
import { propose } from '../decisions/propose.ts'
import { agentTool } from '../host-tools/agent-tool.ts'
import { Refusal } from '../refusal.ts'
import { idOf } from '../store/record-id.ts'
import { lockedTask } from '../work/plan.ts'
import { requireNoOpenBuild } from './one-at-a-time.ts'

export const proposeBuild = agentTool({
  name: 'propose_build',
  description:
    'Ask the founder to start a Build for a top-level task of the approved plan. An agent then carries it out in the working folder, by the task’s own words and against the newest approved design, or the one whose id the task names.',
  input: z.object({
    taskId: idOf('work_items'),
    workingDirectory: z.string().max(4096).optional().describe('Left out, it is the initiative’s own.'),
  }),
  run({ services, touch, conversation }, { taskId, workingDirectory }) {
    const task = lockedTask(services.store, conversation.id, taskId)
    if (task.executor === 'founder')
      throw new Refusal(
        'PRECONDITION_FAILED',
        'The plan gives this task to the founder. Propose a change of the plan if an agent should do it.',
      )
    requireNoOpenBuild(services.store, taskId)
    const place = { workspaceId: conversation.workspace_id, missionId: conversation.id }
    const proposed = propose(services, touch, place, startBuildAction, {
      workItemId: taskId,
      title: task.title,
      description: task.description,
      outcome: task.outcome,
      acceptanceCriteria: task.acceptanceCriteria,
      workingDirectory: workingDirectory ?? conversation.working_directory,
    })
    return { actionId: proposed.id }
  },
})
