import { caseSituation } from '../cases/case-situation.ts'
import { caseOf, isOfClosedCase, isSupport, reportedIn, touchCaseOf } from '../cases/investigation.ts'
import { reportCase } from '../cases/report-case-tool.ts'
import { COMPANY_TOOLS } from '../company-tools.ts'
import type { ConversationRow } from '../conversations/conversation.ts'
import type { Room, WayOn } from '../conversations/room.ts'
import { leavesWork } from '../decisions/goes-on-from.ts'
import { metricsContext } from '../insights/metrics-context.ts'
import { recordReading } from '../insights/record-reading-tool.ts'
import { salesContext } from '../sales/sales-context.ts'
import { saveLeadTool } from '../sales/save-lead-tool.ts'
import type { Store } from '../store/store.ts'
import { supportNotes } from '../support-notes/notes-given.ts'
import { saveSupportNotes } from '../support-notes/save-support-notes-tool.ts'
import type { RunRow } from '../turns/run.ts'
import { automationOf, chosenTool } from './automation.ts'
import { automation } from './instructions.ts'
import { keepBrief } from './keep-brief.ts'
import { restAfter } from './rest.ts'
import { catchUp } from './schedule.ts'
import { companySituation } from './situation/company-situation.ts'
import { decidedSince } from './situation/decided-since.ts'
import { previousRun } from './situation/previous-run.ts'
import { saidInTalks } from './situation/said-in-talks.ts'
import { startingEvent } from './situation/starting-event.ts'
import { toldBefore } from './situation/told-before.ts'
import { isAtWork } from './start-run.ts'
import { isStillWanted } from './still-wanted.ts'

/** One run of an automation, and what the founder says about it afterwards. */
export const automationRoom: Room = {
  kind: 'automation',
  entity: 'automation_run',
  path: '/automations/runs',
  shownByRun: true,
  waits: true,
  instructions: automation,
  guidance: ['decision-rules', 'automation-rules', 'write-for-customers'],
  situation: [
    companySituation,
    previousRun,
    toldBefore,
    saidInTalks,
    decidedSince,
    startingEvent,
    supportNotes,
    caseSituation,
    salesContext,
    metricsContext,
  ],
  tools: [...COMPANY_TOOLS, recordReading, saveLeadTool, saveSupportNotes, reportCase],
  mayBegin: (store, conversation, goesOn) =>
    goesOn || !isAtWork(store, conversation.subject_id!, caseOf(store, conversation)),
  goesOnFrom: leavesWork,
  isOff: (store, conversation) =>
    !automationOf(store, conversation)?.enabled || isOfClosedCase(store, conversation),
  resumes: isStillWanted,
  turnChanged(store, touch, conversation) {
    catchUp(store, conversation)
    touchCaseOf(store, touch, conversation)
  },
  stepTaken: touchCaseOf,
  toolOf: (store, conversation) => chosenTool(automationOf(store, conversation)!),
  wayOn: (store, conversation) =>
    isSupport(store, conversation) && caseOf(store, conversation) ? IN_CASE : BY_MESSAGE,
  ended: (store, conversation, run, end) => ({
    quiet: restAfter(store, conversation, run, end),
    route: end.status === 'Completed' ? resultOf(store, conversation, run) : undefined,
  }),
}

const BY_MESSAGE: WayOn = {
  again: 'Send a message to go on.',
  withOtherModel: 'Choose another model for this agent under Automations, then send a message.',
}

/** Home leads to the case, where the only message box is that to the customer. */
const IN_CASE: WayOn = {
  again: 'Press “Retry investigation” in the case’s details, or send the agent a message.',
  withOtherModel:
    'Choose another model for this agent under Automations, then press “Retry investigation” in the case’s details.',
}

/** Where the founder reads what came of a run, when that isn't the run itself. */
function resultOf(store: Store, conversation: ConversationRow, { id }: RunRow): string | undefined {
  if (keepBrief(store, conversation, id)) return '/brief'
  const caseId = reportedIn(store, id)
  return caseId && `/operations?case=${caseId}`
}
