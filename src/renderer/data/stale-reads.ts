// What each change in a workspace makes stale: the one table between the change stream and the cache.
import type { WorkspaceChange } from '@quorvane/api-server'
import type { Read } from './refresh.ts'

const every = (...procedures: string[]): Read[] => procedures.map(procedure => ({ procedure }))
const one = (procedure: string, sessionId: string | null): Read[] =>
  sessionId ? [{ procedure, input: { sessionId } }] : []

const READS_OF = new Map<string, (change: WorkspaceChange) => Read[]>([
  [
    'mission',
    ({ id }) => [
      ...one('getMission', id),
      ...every(
        'listMissionBoard',
        'listWorkspaceDiscussions',
        'getWorkspaceSetup',
        'listCreativeRuns',
        'getCreativeRun',
        'listSurfaceCounts',
        // A verdict decides what an observation was to help with.
        'listObservations',
      ),
    ],
  ],
  [
    'action',
    ({ missionId }) => [
      ...every(
        'listDecisionQueue',
        'listWorkspaceOperationActions',
        'listSocialPosts',
        'getSocialPost',
        'listAds',
        'listInitiativeAds',
        'getAdCeiling',
        'listCreativeLibrary',
        'getVideoProject',
        'getCreativeRun',
        // A case tells what became of its replies, and of the Build that mends its bug.
        'getCase',
      ),
      ...one('getMission', missionId),
    ],
  ],
  ['build', ({ id }) => [...one('getBuildSession', id), ...every('listBuildSessions', 'getCase')]],
  ['case', () => every('listCases', 'getCase', 'getCxConnection')],
  ['work_item', () => every('listWorkItems', 'getWorkItem')],
  ['automation_run', () => every('listAutomations', 'getAutomationConversation', 'getBrief', 'listBriefs')],
  ['observation', () => every('listObservations', 'getObservation')],
  [
    'artifact',
    () =>
      every(
        'listCompanyLibrary',
        'listWorkspaceArtifacts',
        'getCompanyContext',
        'getCompanyLibraryDocument',
        'listOperatingDocuments',
        'getOperatingDocument',
        'getCxNotes',
        'getArtifact',
        'listArtifactVersions',
        // Rooms and the board name their documents.
        'getMission',
        'listMissionBoard',
      ),
  ],
  ['metric', () => every('getInsights', 'listLatestReadings')],
  [
    'sales',
    ({ id }) => [
      ...every('listSalesRecords', 'getSalesRecord', 'getSalesChat', 'listSurfaceCounts'),
      // It asks the networks, so only for the lead that changed.
      ...(id ? [{ procedure: 'getLeadChannels', input: { recordId: id } }] : []),
    ],
  ],
  [
    'social',
    () =>
      every(
        'listSocialPosts',
        'getSocialPost',
        'listSocialResults',
        'listSocialAccounts',
        'checkSocialConnection',
        'listAds',
        'listInitiativeAds',
        'getAdCeiling',
        'listContentFormats',
        'listContentPrograms',
        'getContentProgram',
        'getContentProgramResults',
        'listContentDecisions',
        'listSurfaceCounts',
      ),
  ],
  ['video', () => every('listVideoProjects', 'getVideoProject', 'listSurfaceCounts')],
  ['inbox', () => every('listInbox', 'getInboxThread')],
  [
    'workspace',
    () =>
      every(
        'getWorkspace',
        'listWorkspaces',
        'getWorkspaceSetup',
        'getCompanyMcpConnection',
        'listPostgresConnections',
        'listConnectedIntegrations',
        'listSalesRecords',
        'getSalesRecord',
        'listWorkspaceOperations',
        'getCxConnection',
        'getCaseCapabilities',
        'listSocialAccounts',
        'listInbox',
        'getInboxThread',
        'getInsights',
        // These follow the founder's time zone.
        'getAccountSettings',
        'listAutomations',
        'listSocialPosts',
        'listAds',
        'getAdCeiling',
      ),
  ],
  ['notification', () => every('listNotifications')],
])

/** "everything" when the server could not tell what was missed. */
export const staleAfter = (change: WorkspaceChange): Read[] | 'everything' =>
  change.entity === 'resync' ? 'everything' : (READS_OF.get(change.entity)?.(change) ?? [])
