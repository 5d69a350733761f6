// What each change in a workspace makes stale: the one table between the change stream and the cache.
import type { AppRouter, WorkspaceChange } from '@quorvane/api-server'
import type { AnyTRPCQueryProcedure } from '@trpc/server'

type Procedures = AppRouter['_def']['record']
type ReadName = {
  [Name in keyof Procedures]: Procedures[Name] extends AnyTRPCQueryProcedure ? Name : never
}[keyof Procedures]

export interface Read {
  procedure: ReadName
  /** Only the answer to this input; every answer of the procedure when absent. */
  input?: { sessionId?: string; recordId?: string; thread?: { threadId: string } }
}

const every = (...procedures: ReadName[]): Read[] => procedures.map(procedure => ({ procedure }))
const one = (procedure: 'getMission' | 'getBuildSession', sessionId: string | null): Read[] =>
  sessionId ? [{ procedure, input: { sessionId } }] : []

type ReadsOf = (change: WorkspaceChange) => Read[]
const READS_OF = new Map<string, ReadsOf>([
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
        // Another initiative can begin for a case whose own was abandoned.
        'getCase',
        // A verdict decides what an observation was to help with.
        'listObservations',
        'listWorkspaceDesigns',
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
        'listFilmPosts',
        'listAds',
        'listInitiativeAds',
        'getAdCeiling',
        'listCreativeLibrary',
        'getVideoProject',
        'getCreativeRun',
        // A case tells what became of its replies, and of the Build that mends its bug.
        'getCase',
        'listTroubles',
      ),
      ...one('getMission', missionId),
    ],
  ],
  [
    'build',
    ({ id }) => [
      ...one('getBuildSession', id),
      ...every('listBuildSessions', 'getCase', 'getWorkspaceSetup'),
    ],
  ],
  ['case', () => every('listCases', 'getCase', 'getCxConnection', 'listTroubles')],
  [
    'work_item',
    ({ missionId }) => [
      // The board counts the tasks of each initiative.
      ...every('listWorkItems', 'getWorkItem', 'listMissionBoard'),
      ...one('getMission', missionId),
    ],
  ],
  [
    'automation_run',
    () =>
      every(
        'listAutomations',
        'getAutomationConversation',
        'getBrief',
        'listBriefs',
        'getObservation',
        'listTroubles',
      ),
  ],
  ['observation', () => every('listObservations', 'getObservation', 'listTroubles')],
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
  ['metric', () => every('getInsights', 'listLatestReadings', 'listObservations', 'listAutomations')],
  [
    'sales',
    ({ id }) => [
      ...every('listSalesRecords', 'getSalesRecord', 'getSalesChat', 'listSurfaceCounts'),
      // It asks the networks, so only for the lead that changed.
      ...(id ? [{ procedure: 'getLeadChannels' as const, input: { recordId: id } }] : []),
    ],
  ],
  [
    'social',
    () =>
      every(
        'listSocialPosts',
        'getSocialPost',
        'listFilmPosts',
        'listSocialResults',
        'listSocialAccounts',
        'listAds',
        'listInitiativeAds',
        'getAdCeiling',
        'listContentFormats',
        'listContentPrograms',
        'getContentProgram',
        'getContentProgramResults',
        'listContentDecisions',
        'listSurfaceCounts',
        'listTroubles',
      ),
  ],
  [
    'video',
    () =>
      every(
        'listVideoProjects',
        'getVideoProject',
        'listSurfaceCounts',
        'listCreativeLibrary',
        'listCreativeRuns',
        'getCreativeRun',
        'getCreativePolicy',
        'listTroubles',
      ),
  ],
  ['inbox', () => every('listInbox', 'getInboxThread')],
  // It asks the network, which costs money on X, so only for the thread that changed.
  [
    'inbox_thread',
    ({ id }) => (id ? [{ procedure: 'getInboxThread', input: { thread: { threadId: id } } }] : []),
  ],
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
        'listCreativeLibrary',
        // These follow the founder's time zone.
        'getAccountSettings',
        'listAutomations',
        'listSocialPosts',
        'listAds',
        'getAdCeiling',
        'listContentPrograms',
        'getContentProgram',
        'listTroubles',
      ),
  ],
  ['notification', () => every('listNotifications', 'listTroubles')],
])

/** "everything" when the server could not tell what was missed. */
export const staleAfter = (change: WorkspaceChange): Read[] | 'everything' =>
  change.entity === 'resync' ? 'everything' : (READS_OF.get(change.entity)?.(change) ?? [])
