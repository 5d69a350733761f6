import { COMPANY_TOOLS } from '../company-tools.ts'
import type { Room } from '../conversations/room.ts'
import { leavesWork } from '../decisions/goes-on-from.ts'
import { begunInitiatives } from '../initiatives/discussion-handoff.ts'
import { recordReading } from '../insights/record-reading-tool.ts'
import { readTasks } from '../work/read-tasks-tool.ts'
import { saveGoal } from '../work/save-goal-tool.ts'
import { saveSetupBrief } from '../workspaces/setup-briefs.ts'
import { discussion } from './instructions.ts'
import { readWork } from './read-work-tool.ts'

export const discussionRoom: Room = {
  kind: 'discussion',
  entity: 'mission',
  path: '/initiatives',
  surface: 'company_discussion',
  instructions: discussion,
  guidance: ['decision-rules', 'research-a-question', 'write-for-customers'],
  situation: [begunInitiatives],
  tools: [...COMPANY_TOOLS, readWork, readTasks, recordReading, saveGoal, saveSetupBrief],
  // A rule, too, is what the founder asked for here.
  goesOnFrom: turnedDown => leavesWork(turnedDown) || !!turnedDown.rejection_reason,
}
