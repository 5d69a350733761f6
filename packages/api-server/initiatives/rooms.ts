import { planAutomation } from '../automations/plan-automation-tool.ts'
import { passOnAnswer } from '../builds/pass-on-answer-tool.ts'
import { proposeBuild } from '../builds/propose-build-tool.ts'
import { COMPANY_TOOLS } from '../company-tools.ts'
import type { Room } from '../conversations/room.ts'
import { leavesWork } from '../decisions/goes-on-from.ts'
import { readDesign } from '../designs/read-design-tool.ts'
import { requestDesign } from '../designs/request-design-tool.ts'
import { recordReading } from '../insights/record-reading-tool.ts'
import { planObservation } from '../observations/plan-observation-tool.ts'
import { awaitReply } from '../turns/await-reply-tool.ts'
import { proposePlanChange } from '../work/propose-plan-change-tool.ts'
import { proposePlan } from '../work/propose-plan-tool.ts'
import { readTasks } from '../work/read-tasks-tool.ts'
import { saveGoal } from '../work/save-goal-tool.ts'
import { saveTask } from '../work/save-task-tool.ts'
import { initiative } from './instructions.ts'
import { initiativeSituation } from './situation.ts'
import { updateInitiative } from './update-initiative-tool.ts'

export const initiativeRoom: Room = {
  kind: 'initiative',
  entity: 'mission',
  path: '/initiatives',
  instructions: initiative,
  guidance: ['decision-rules', 'planning-rules', 'research-a-question', 'write-for-customers'],
  situation: [initiativeSituation],
  tools: [
    ...COMPANY_TOOLS,
    updateInitiative,
    readTasks,
    saveTask,
    saveGoal,
    proposePlan,
    proposePlanChange,
    proposeBuild,
    passOnAnswer,
    requestDesign,
    readDesign,
    recordReading,
    planObservation,
    planAutomation,
    awaitReply,
  ],
  goesOnFrom: leavesWork,
}

/** An initiative that the founder started from Growth. */
export const growthRoom: Room = { ...initiativeRoom, kind: 'growth', surface: 'growth' }
