import type { MissionSummary, NotificationRecord } from '@quorvane/api-server'
import type { Answers } from './api-stub.ts'

/** What the shell itself reads, for tests that show a screen inside it. */
export const SHELL_ANSWERS: Answers = {
  listMissionBoard: [],
  listDecisionQueue: [],
  listNotifications: { items: [], unreadCount: 0 },
  listSurfaceCounts: { video: 0, assets: 0, growth: 0, sales: 0 },
  getPlanUsage: { claude: null, codex: null },
}

export const initiative = (fields: Partial<MissionSummary> = {}): MissionSummary => ({
  id: 'initiative-1',
  title: 'Cut onboarding to one step',
  objective: 'Half of the trials end early.',
  outcome: null,
  stage: 'Executing',
  createdAt: '2026-01-01T00:00:00.000Z',
  updatedAt: '2026-01-01T00:00:00.000Z',
  summary: null,
  surface: null,
  intakeCompletedAt: null,
  latestRun: null,
  runningBuilds: 0,
  tasks: null,
  pendingPrompts: 0,
  pendingDecisions: 0,
  lastReply: null,
  links: [],
  ...fields,
})

export const notification = (fields: Partial<NotificationRecord> = {}): NotificationRecord => ({
  id: 'notification-1',
  kind: 'run_finished',
  title: 'The plan is ready',
  body: '',
  route: '/initiatives/initiative-1',
  createdAt: new Date().toISOString(),
  readAt: null,
  ...fields,
})
