import { readDocument } from '../artifacts/read-document-tool.ts'
import { saveDocument } from '../artifacts/save-document-tool.ts'
import { readCases } from '../cases/read-cases-tool.ts'
import type { Room } from '../conversations/room.ts'
import { readDesign } from '../designs/read-design-tool.ts'
import { readMetricsTool } from '../insights/read-metrics-tool.ts'
import { proposeRuleChange } from '../operating-documents/propose-rule-change-tool.ts'
import { awaitReply } from '../turns/await-reply-tool.ts'
import { proposePlanChange } from '../work/propose-plan-change-tool.ts'
import { readTasks } from '../work/read-tasks-tool.ts'
import { saveGoal } from '../work/save-goal-tool.ts'
import { saveTask } from '../work/save-task-tool.ts'
import { designSituation } from './build-design.ts'
import { build } from './instructions.ts'
import { awaitsPlanChange, isToBuild, mayBegin } from './may-begin.ts'
import { reopenBuild } from './one-at-a-time.ts'
import { buildById, hasEnded } from './own-record.ts'
import { followTurn } from './settle-task.ts'
import { setupSituation } from './setup-situation.ts'
import { othersInFolder, taskSituation } from './situation.ts'
import { tellInitiative } from './tell-initiative.ts'
import { hasWorkingDiff } from './working-diff.ts'

export const buildRoom: Room = {
  kind: 'build',
  entity: 'build',
  path: '/build',
  instructions: build,
  guidance: ['decision-rules', 'build-rules', 'review-your-change', 'write-for-customers'],
  situation: [taskSituation, designSituation, setupSituation, othersInFolder],
  tools: [
    readDocument,
    saveDocument,
    readDesign,
    readTasks,
    saveTask,
    saveGoal,
    proposePlanChange,
    proposeRuleChange,
    readMetricsTool,
    readCases,
    awaitReply,
  ],
  mayBegin,
  isOff: (store, { id }) => hasEnded(buildById(store, id)),
  reopen: reopenBuild,
  resumes: isToBuild,
  awaitsFounder: awaitsPlanChange,
  hasChangesThere: hasWorkingDiff,
  turnChanged: followTurn,
  finished: tellInitiative,
}
