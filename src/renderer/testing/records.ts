// Records as the server answers them, complete and plain; a test names only what it is about.
import type {
  ActionRecord,
  BuildSessionRecord,
  LedgerAction,
  MissionEvent,
  MissionLink,
  MissionMessage,
  MissionRecord,
  MissionSummary,
  NativeRuntimes,
  NotificationRecord,
  RunPromptRecord,
  SalesLeadSummary,
  SalesOverview,
  SalesPipelineDocument,
  SalesRecord,
  SalesRecordDetail,
  WorkItem,
} from '@quorvane/api-server'
import { emptyWorkDocument, type WorkDocument } from '@quorvane/operating-contracts'
import type { WorkspacePageEntry } from '@shared/studio/project.ts'

const NOON = '2026-03-02T12:00:00.000Z'

const maker =
  <Row extends object>(plain: Row) =>
  (own: Partial<Row> = {}): Row => ({ ...plain, ...own })

const identity = {
  id: 'mission-1',
  title: 'Win back lapsed customers',
  objective: 'Bring 200 lapsed customers back this quarter',
  outcome: null,
  stage: 'Executing' as const,
  createdAt: NOON,
  updatedAt: NOON,
}

/** A device that can run Claude Code. */
export const READY_RUNTIMES: NativeRuntimes = {
  availability: 'online',
  probes: null,
  default: null,
  executionDevice: null,
  claude: true,
  codex: false,
  deepseek: false,
}

export const missionSummary = maker<MissionSummary>({
  ...identity,
  summary: null,
  surface: null,
  intakeCompletedAt: null,
  latestRun: null,
  restsSince: null,
  runningBuilds: 0,
  buildsAwaitingReply: [],
  tasks: null,
  ownTasks: [],
  tasksInReview: [],
  pendingPrompts: 0,
  pendingDecisions: 0,
  lastReply: null,
  links: [],
  designJobs: [],
})

export const missionRecord = maker<MissionRecord>({
  ...identity,
  events: [],
  messages: [],
  run: null,
  contract: null,
  contractApprovedAt: null,
  nonGoals: [],
  decisions: [],
  artifacts: [],
  links: [],
  pendingActionCount: 0,
  pendingPrompts: [],
  queued: [],
  builds: [],
  setup: [],
  closingReview: null,
  engineOptions: {
    model: null,
    effort: null,
    surface: null,
    intakeCompletedAt: null,
    workingDirectory: null,
    buildWorkingDirectory: null,
  },
})

export const missionEvent = maker<MissionEvent>({
  id: 'event-1',
  type: 'agent_note',
  title: 'Looked at the last orders',
  description: null,
  createdAt: NOON,
  toolName: null,
  resourceType: null,
  resourceId: null,
  metadata: {},
})

export const missionMessage = maker<MissionMessage>({
  id: 'message-1',
  role: 'User',
  userId: 'account-1',
  content: 'Start with the largest accounts.',
  createdAt: NOON,
  updatedAt: NOON,
  mediaIds: [],
  attachmentDetails: [],
  receipt: null,
})

export const missionLink = maker<MissionLink>({ ref: 'link-1', kind: 'plan', title: null, metadata: {} })

export const ledgerAction = maker<LedgerAction>({
  id: 'action-1',
  kind: 'approve_initiative_plan',
  payload: {},
  status: 'Pending',
  operationExecution: null,
  createdAt: NOON,
  decidedAt: null,
  rejectionReason: null,
  resultSummary: null,
})

export const actionRecord = maker<ActionRecord>({
  kind: 'action',
  id: 'action-1',
  type: 'send_reply',
  actionHash: 'hash-1',
  payload: {},
  risk: 'Write',
  missionId: 'mission-1',
  missionTitle: 'Win back lapsed customers',
  caseId: null,
  caseTitle: null,
  createdAt: NOON,
  executionEnabled: true,
  failure: null,
})

export const runPrompt = maker<RunPromptRecord>({
  id: 'prompt-1',
  runId: 'run-1',
  kind: 'permission',
  toolName: 'Bash',
  request: { input: { command: 'npm test' } },
  createdAt: NOON,
})

export const buildRecord = maker<BuildSessionRecord>({
  id: 'build-1',
  title: 'Checkout in one step',
  workingDirectory: '/code/shop',
  engine: 'claude',
  status: 'BUILDING',
  updatedAt: NOON,
  initiative: null,
  objective: 'Make the checkout one step',
  runStatus: null,
  runFailure: null,
  engineOptions: { model: null, effort: null },
  messages: [],
  events: [],
  design: null,
  diff: '',
  pendingPrompts: [],
  queued: [],
  activity: [],
})

export const notification = maker<NotificationRecord>({
  id: 'notification-1',
  kind: 'run_finished',
  title: 'Initiative finished its turn',
  body: '',
  route: '/initiatives/mission-1',
  createdAt: NOON,
  readAt: null,
})

/** A screen as the design studio lists it. */
export const pageEntry = (id: string, own: Partial<WorkspacePageEntry> = {}): WorkspacePageEntry => ({
  id,
  name: id,
  width: 390,
  height: 844,
  x: 0,
  y: 0,
  projectionKind: 'checkpoint-document',
  ...own,
})

/** The fields of its document, beside those of the record itself. */
export const workItem = ({
  id = 'work-1',
  locked = false,
  ...document
}: Partial<WorkDocument> & Partial<Pick<WorkItem, 'id' | 'locked'>> = {}): WorkItem => ({
  id,
  locked,
  document: { ...emptyWorkDocument(), revision: 1, title: 'Late boats on the map', ...document },
  sourceDiscussionId: null,
  createdAt: NOON,
  updatedAt: NOON,
})

export const salesLeadSummary = maker<SalesLeadSummary>({
  kind: 'lead',
  id: 'lead-1',
  revision: 1,
  title: 'Ferro',
  company: '',
  contactName: '',
  email: 'hello@ferro.example',
  note: '',
  archived: false,
  audienceId: null,
  source: { label: 'Manual', url: '' },
  fit: null,
  stageId: 'found',
  stageSince: NOON,
  status: 'active',
  lostReasonId: null,
  dueDate: '2026-03-02',
  valueCents: null,
  currency: 'USD',
  outcome: null,
  fields: {},
  touches: 0,
  sentAt: [],
  replyTouch: null,
  unansweredReply: false,
  lastReply: null,
  lastActivityAt: NOON,
  hasDraft: false,
})

export const SALES_PIPELINE: SalesPipelineDocument = {
  revision: 1,
  stages: ['found', 'qualified', 'contacted', 'replied', 'won'].map(id => ({
    id,
    name: id.charAt(0).toUpperCase() + id.slice(1),
  })),
  lostReasons: [
    { id: 'not_a_fit', name: 'Not a fit' },
    { id: 'no_response', name: 'No response' },
  ],
  cadenceDays: [3, 7, 14],
  fields: [],
  goal: null,
}

const NO_MAILBOX = { sendAvailable: false, syncAvailable: false, reason: 'No mailbox.', sender: null }

export const salesOverview = maker<SalesOverview>({
  pipeline: { id: 'pipeline-1', document: SALES_PIPELINE },
  audiences: [],
  leads: [],
  today: '2026-03-02',
  emailCapability: NO_MAILBOX,
  scoutPrompt: 'Look around.',
})

export const salesRecordDetail = (record: SalesRecord): SalesRecordDetail => ({
  record,
  related: [],
  talk: { runs: [], selection: null, prompts: [] },
  pipeline: SALES_PIPELINE,
  today: '2026-03-02',
  emailCapability: NO_MAILBOX,
  threadSubject: '',
})
