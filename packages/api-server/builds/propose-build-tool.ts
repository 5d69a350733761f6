import { isWholePath, startBuildAction } from '@quorvane/operating-contracts'
import { z } from 'zod'
import { propose, replace } from '../decisions/propose.ts'
import { approvedDesigns } from '../designs/design-job.ts'
import { agentTool } from '../host-tools/agent-tool.ts'
import { Refusal } from '../refusal.ts'
import { idOf } from '../store/record-id.ts'
import { lockedTask } from '../work/plan.ts'
import { workingDirectoriesOf } from '../workspaces/working-directories.ts'
import { requireNoOpenBuild } from './one-at-a-time.ts'
import { proposalsToBuild } from './proposed-builds.ts'

const withoutEndSlash = (folder: string) => folder.replace(/(?<=[^:/\\])[/\\]+$/, '')

/** As the founder wrote it: Builds in “/code/shop/” and “/code/shop” would not hear of each other. */
const asWritten = (folder: string, known: (string | null)[]) =>
  known.find(one => one && withoutEndSlash(one) === withoutEndSlash(folder)) ?? withoutEndSlash(folder)

const withoutFolder = (folders: string[]) =>
  `This initiative has no working folder: the Build would work in a hidden, empty one, where neither the founder nor the next Build finds its result. ${
    folders.length
      ? `Propose it again with the company’s folder that it belongs in (${folders.join(', ')}), or ask`
      : 'Ask'
  } the founder to choose a working folder at the top of this conversation before they approve.`

export const proposeBuild = agentTool({
  name: 'propose_build',
  description:
    'Ask the founder to start a Build for a top-level task of the approved plan. An agent then carries it out in the working folder, by the task’s own words and against the approved design that you name.',
  input: z.object({
    taskId: idOf('work_items'),
    workingDirectory: z.string().max(4096).optional().describe('Left out, it is the initiative’s own.'),
    designId: idOf('design_jobs')
      .optional()
      .describe(
        'The approved design that shows what this task builds. Left out, it is the only approved one; of several, the Build is told of all and has to find its own.',
      ),
  }),
  run({ services, touch, conversation }, { taskId, workingDirectory, designId }) {
    const task = lockedTask(services.store, conversation.id, taskId)
    if (task.executor === 'founder')
      throw new Refusal(
        'PRECONDITION_FAILED',
        'The plan gives this task to the founder. Propose a change of the plan if an agent should do it.',
      )
    requireNoOpenBuild(services.store, taskId)
    const folders = workingDirectoriesOf(services.store, conversation.workspace_id)
    if (workingDirectory && !isWholePath(workingDirectory))
      throw new Refusal(
        'BAD_REQUEST',
        `Give the folder’s whole path. The company’s folders are: ${folders.join(', ') || 'none'}.`,
      )
    const own = conversation.working_directory
    const design = approvedDesigns(services.store, conversation.id).find(({ id }) => id === designId)
    if (designId && !design)
      throw new Refusal(
        'PRECONDITION_FAILED',
        'Name a design of this initiative that the founder has approved.',
      )
    const place = { workspaceId: conversation.workspace_id, missionId: conversation.id }
    // Approving the earlier one would drop what this one corrects.
    replace(
      services.store,
      touch,
      place.workspaceId,
      proposalsToBuild(services.store, place.workspaceId, taskId),
    )
    const folder = workingDirectory ? asWritten(workingDirectory, [own, ...folders]) : own
    const proposed = propose(services, touch, place, startBuildAction, {
      workItemId: taskId,
      title: task.title,
      description: task.description,
      outcome: task.outcome,
      acceptanceCriteria: task.acceptanceCriteria,
      workingDirectory: folder,
      ...(design && { design: { id: design.id, title: design.title } }),
    })
    return { actionId: proposed.id, ...(!folder && { note: withoutFolder(folders) }) }
  },
})
