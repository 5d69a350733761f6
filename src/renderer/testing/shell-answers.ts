import type { MissionSummary, NotificationRecord } from '@quorvane/api-server'
import type { Answers } from './api-stub.ts'
import { missionSummary, notification as notificationRecord } from './records.ts'

/** What the shell itself reads, for tests that show a screen inside it. */
export const SHELL_ANSWERS: Answers = {
  listMissionBoard: [],
  listDecisionQueue: [],
  getCompanyContext: { artifacts: [] },
  listWorkspaceArtifacts: [],
  listNotifications: { items: [], unreadCount: 0 },
  listSurfaceCounts: { video: 0, assets: 0, growth: 0, sales: 0 },
  getPlanUsage: { claude: null, codex: null },
}

export const initiative = (fields: Partial<MissionSummary> = {}) =>
  missionSummary({ id: 'initiative-1', title: 'Cut onboarding to one step', ...fields })

export const notification = (fields: Partial<NotificationRecord> = {}) =>
  notificationRecord({
    title: 'The plan is ready',
    route: '/initiatives/initiative-1',
    createdAt: new Date().toISOString(),
    ...fields,
  })
