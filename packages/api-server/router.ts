// Every procedure under its flat name. This type is the renderer's contract.
import { getAccountSettings, updateAccountTimezone } from './account/account-settings.ts'
import { listAdOptions } from './ads/ad-options.ts'
import { getAdCeiling, setAdCeiling } from './ads/ceiling.ts'
import { listInitiativeAds } from './ads/initiative-ads.ts'
import { listAds } from './ads/list-ads.ts'
import { pauseAd } from './ads/pause-ad.ts'
import { proposeAd } from './ads/propose-ad.ts'
import { getArtifact, getArtifactVersion, listArtifactVersions } from './artifacts/artifact-history.ts'
import {
  createArtifact,
  getCompanyContext,
  listWorkspaceArtifacts,
  updateArtifact,
} from './artifacts/workspace-artifacts.ts'
import {
  cancelAutomationRun,
  getAutomationConversation,
  replyToAutomation,
  runAutomation,
} from './automations/automation-runs.ts'
import { getBrief, listBriefs } from './automations/briefs.ts'
import { listAutomations } from './automations/list-automations.ts'
import { saveAutomation, setAutomationEnabled } from './automations/save-automation.ts'
import {
  getBuildSession,
  listBuildSessions,
  startBuildSession,
  updateBuildSession,
} from './builds/build-sessions.ts'
import { prepareWorkspaceOperation } from './business-operations/prepare-operation.ts'
import {
  listWorkspaceOperationActions,
  proposeWorkspaceOperation,
  renewOperationProposal,
} from './business-operations/propose-operation.ts'
import { registerWorkspaceOperation } from './business-operations/register-operation.ts'
import {
  disableWorkspaceOperation,
  listWorkspaceOperationCandidates,
  listWorkspaceOperations,
} from './business-operations/registered-operations.ts'
import { proposeCaseAction, updateCaseDraft } from './cases/case-actions.ts'
import { getCaseCapabilities } from './cases/case-capabilities.ts'
import { investigateCase, resolveCase } from './cases/close-case.ts'
import { getCase } from './cases/get-case.ts'
import { listCases } from './cases/list-cases.ts'
import { configureCxConnection, getCxConnection, syncCxConnection } from './cases/support-connection.ts'
import {
  setInitiativeWorkingFolder,
  setMissionEffort,
  setMissionModel,
  switchSessionDevice,
} from './conversations/conversation-options.ts'
import { getEarlierTalk, getMissionStep } from './conversations/look-back.ts'
import { steerMission, withdrawMissionMessage } from './conversations/steer-mission.ts'
import { stopMission } from './conversations/stop-mission.ts'
import {
  linkCreativeAsset,
  listCreativeLibrary,
  registerCreativeReference,
} from './creative/creative-library.ts'
import { refreshMediaGeneration } from './creative/follow-generations.ts'
import { proposeMediaGeneration, quoteMediaGeneration } from './creative/propose-generation.ts'
import { getCreativePolicy, setCreativePolicy } from './creative/spending.ts'
import { answerRunPrompt } from './decisions/answer-run-prompt.ts'
import { decideAction } from './decisions/decide-action.ts'
import { listDecisionQueue } from './decisions/list-decision-queue.ts'
import { resolveWorkspaceOperation } from './decisions/resolve-execution.ts'
import { approveInitiativeDesign } from './designs/approve-initiative-design.ts'
import { deliverRunnerDesign } from './designs/deliver-design.ts'
import { getRunnerDesignJob } from './designs/design-context.ts'
import {
  getInitiativeDesignScreens,
  getInitiativeDesignSource,
  listWorkspaceDesigns,
} from './designs/design-result.ts'
import { retryInitiativeDesign } from './designs/retry-initiative-design.ts'
import { tellOfDesignTurn } from './designs/tell-of-design-turn.ts'
import { listWorkspaceDiscussions } from './discussions/list-discussions.ts'
import { startWorkspaceDiscussion } from './discussions/start-discussion.ts'
import { updateWorkspaceDiscussion } from './discussions/update-discussion.ts'
import { callRunnerTool } from './host-tools/call-host-tool.ts'
import {
  discardInboxReply,
  saveInboxDraft,
  sendInboxPrivateReply,
  sendInboxReply,
} from './inbox/answer-thread.ts'
import { getInboxThread } from './inbox/get-thread.ts'
import { hideInboxComment } from './inbox/hide-comment.ts'
import { listInbox } from './inbox/list-inbox.ts'
import { attachInboxLead, makeInboxCase, setInboxThreadState } from './inbox/sort-thread.ts'
import { closeMission, resolveMission } from './initiatives/close-mission.ts'
import { getDiscussionHandoff } from './initiatives/discussion-handoff.ts'
import { getMission } from './initiatives/get-mission.ts'
import { listMissionBoard } from './initiatives/list-mission-board.ts'
import { markInitiativeReleased } from './initiatives/mark-released.ts'
import { promoteDiscussionIdea } from './initiatives/promote-discussion-idea.ts'
import { startMission } from './initiatives/start-mission.ts'
import { getInsightSnapshot } from './insights/insight-snapshot.ts'
import { getInsights, pinInsight, readInsightMetrics, refreshInsights } from './insights/insights.ts'
import { listLatestReadings } from './insights/latest-readings.ts'
import { catchUpInsights } from './insights/measure.ts'
import { checkGmailConnection } from './integrations/check-gmail.ts'
import {
  checkCompanyMcpConnection,
  getCompanyMcpConnection,
  removeCompanyMcpConnection,
  saveCompanyMcpConnection,
} from './integrations/company-tool-server.ts'
import { listConnectedIntegrations } from './integrations/connected-integrations.ts'
import { checkFalConnection, removeFalConnection, saveFalConnection } from './integrations/fal-connection.ts'
import { removeGmailConnection, saveGmailConnection } from './integrations/gmail-connection.ts'
import {
  checkLinearConnection,
  removeLinearConnection,
  saveLinearConnection,
} from './integrations/linear-connection.ts'
import {
  checkPostgresConnection,
  listPostgresConnections,
  removePostgresConnection,
  savePostgresConnection,
} from './integrations/postgres-connections.ts'
import {
  checkPosthogConnection,
  removePosthogConnection,
  savePosthogConnection,
} from './integrations/posthog-connection.ts'
import {
  checkZernioConnection,
  removeZernioConnection,
  saveZernioConnection,
} from './integrations/zernio-connection.ts'
import { getCompanyLibraryDocument, saveCompanyLibraryDocument } from './library/library-document.ts'
import { initializeCompanyLibrary, listCompanyLibrary } from './library/list-library.ts'
import { getStudioCompanyContext } from './library/studio-context.ts'
import { onWorkspaceUpdate } from './live/on-workspace-update.ts'
import { onMissionUpdate, onNotifications } from './live/signals.ts'
import { uploadMedia } from './media/upload-media.ts'
import {
  listNotifications,
  markAllNotificationsRead,
  markNotificationRead,
} from './notifications/notifications.ts'
import { checkObservation, sendObservationMessage } from './observations/check-observation.ts'
import { getObservation } from './observations/get-observation.ts'
import { listObservations } from './observations/list-observations.ts'
import { setObservationStatus, stopObservationCheck } from './observations/observation-status.ts'
import { saveObservation } from './observations/save-observation.ts'
import {
  getOperatingDocument,
  listOperatingDocuments,
  saveOperatingDocument,
} from './operating-documents/operating-documents.ts'
import { listOutcomes } from './outcomes/outcomes.ts'
import { proposeCreativeAllowance, revokeCreativeAllowance } from './productions/allowance.ts'
import { confirmCreativeReview } from './productions/confirm-review.ts'
import { renderVideoProject } from './productions/cuts.ts'
import { deliverRunnerCut } from './productions/deliver-cut.ts'
import {
  createCreativeRun,
  getCreativeRun,
  listCreativeRuns,
  resumeCreativeRun,
  selectCreativeRender,
  stopCreativeRun,
} from './productions/runs.ts'
import { listContentFormats, saveContentFormat } from './programs/formats.ts'
import {
  decideContentLearning,
  listContentDecisions,
  proposeFounderContentDecision,
} from './programs/lessons.ts'
import {
  getContentProgram,
  listContentPrograms,
  saveContentProgram,
  setContentProgramState,
} from './programs/programs.ts'
import { getContentProgramResults } from './programs/results.ts'
import { getNativeRuntimes } from './runner/native-runtimes.ts'
import { reportRunnerTurn } from './runner/report-turn.ts'
import { answerRunnerWork, claimRunnerWork, onRunnerWork, takeRunnerMessages } from './runner/runner-work.ts'
import { getPlanUsage, listRecentRuns } from './runner/runs-and-usage.ts'
import {
  clearMissionSession,
  compactMissionSession,
  listSessionCommands,
  runSessionCommand,
} from './runner/session-commands.ts'
import { getLeadChannels } from './sales/lead-channels.ts'
import { moveSalesLead } from './sales/move-lead.ts'
import { getSalesRecord, listSalesRecords, saveSalesRecord } from './sales/sales.ts'
import { getSalesChat, sendSalesMessage, stopSalesRun } from './sales/sales-agent.ts'
import { sendSalesDraftEmail, sendSalesDraftMessage } from './sales/send-draft.ts'
import { syncSalesReplies } from './sales/sync-replies.ts'
import { cancelSocialPost, retrySocialPost, settleSocialPost } from './social/change-post.ts'
import { listFilmPosts } from './social/film-posts.ts'
import { listChannelResults } from './social/list-channels.ts'
import { listOutsidePosts } from './social/list-outside-posts.ts'
import { getSocialPost, listSocialPosts } from './social/list-posts.ts'
import { listSocialResults } from './social/list-results.ts'
import { proposeSocialPost } from './social/propose-post.ts'
import {
  listSocialAccounts,
  listSocialProfiles,
  refreshSocialAccounts,
  setSocialAccounts,
  setSocialProfile,
  startSocialConnect,
} from './social/social-accounts.ts'
import { getCxNotes, saveCxNotes } from './support-notes/support-notes.ts'
import { listTroubles } from './troubles/list-troubles.ts'
import { router } from './trpc.ts'
import { getTurnReceipt } from './turns/receipt.ts'
import {
  createVideoProject,
  getVideoProject,
  listVideoProjects,
  saveVideoProject,
} from './video/video-projects.ts'
import { importLinearWork, previewLinearImport } from './work/linear-import.ts'
import { decideConversationGoal, getWorkItem, listWorkItems, saveWorkItem } from './work/work-items.ts'
import { changeWorkingDirectories } from './workspaces/change-working-directories.ts'
import { lookupCompanyWebsite } from './workspaces/company-website.ts'
import { finishWorkspaceSetup } from './workspaces/finish-setup.ts'
import { getWorkspace } from './workspaces/get-workspace.ts'
import { startWorkspaceSetupBuild } from './workspaces/setup-briefs.ts'
import { listSurfaceCounts } from './workspaces/surface-counts.ts'
import {
  getWorkspaceSetup,
  restartWorkspaceSetup,
  startWorkspaceSetup,
} from './workspaces/workspace-setup.ts'
import {
  createWorkspace,
  deleteWorkspace,
  listWorkspaces,
  putWorkspaceVisualLanguage,
} from './workspaces/workspaces.ts'

export const appRouter = router({
  listWorkspaces,
  getWorkspace,
  changeWorkingDirectories,
  createWorkspace,
  deleteWorkspace,
  putWorkspaceVisualLanguage,
  listSurfaceCounts,
  lookupCompanyWebsite,
  getWorkspaceSetup,
  startWorkspaceSetup,
  finishWorkspaceSetup,
  restartWorkspaceSetup,
  startWorkspaceSetupBuild,

  getAccountSettings,
  updateAccountTimezone,

  listMissionBoard,
  getMission,
  getEarlierTalk,
  getMissionStep,
  startMission,
  getDiscussionHandoff,
  promoteDiscussionIdea,
  listWorkspaceDiscussions,
  startWorkspaceDiscussion,
  updateWorkspaceDiscussion,
  steerMission,
  stopMission,
  withdrawMissionMessage,
  closeMission,
  resolveMission,
  listOutcomes,
  setInitiativeWorkingFolder,
  setMissionModel,
  setMissionEffort,
  switchSessionDevice,
  markInitiativeReleased,
  approveInitiativeDesign,
  retryInitiativeDesign,
  tellOfDesignTurn,
  getInitiativeDesignScreens,
  getInitiativeDesignSource,
  listWorkspaceDesigns,

  listBuildSessions,
  getBuildSession,
  startBuildSession,
  updateBuildSession,

  listAutomations,
  saveAutomation,
  setAutomationEnabled,
  runAutomation,
  getAutomationConversation,
  replyToAutomation,
  cancelAutomationRun,
  getBrief,
  listBriefs,

  getInsights,
  getInsightSnapshot,
  listLatestReadings,
  refreshInsights,
  readInsightMetrics,
  pinInsight,
  catchUpInsights,

  listAds,
  listAdOptions,
  listInitiativeAds,
  proposeAd,
  pauseAd,
  getAdCeiling,
  setAdCeiling,

  listSocialAccounts,
  listSocialProfiles,
  refreshSocialAccounts,
  setSocialAccounts,
  setSocialProfile,
  startSocialConnect,
  checkZernioConnection,
  removeZernioConnection,
  saveZernioConnection,
  listSocialPosts,
  listFilmPosts,
  listSocialResults,
  listOutsidePosts,
  listChannelResults,
  listInbox,
  getInboxThread,
  saveInboxDraft,
  sendInboxReply,
  sendInboxPrivateReply,
  discardInboxReply,
  setInboxThreadState,
  hideInboxComment,
  attachInboxLead,
  makeInboxCase,
  getSocialPost,
  proposeSocialPost,
  cancelSocialPost,
  retrySocialPost,
  settleSocialPost,

  listContentFormats,
  saveContentFormat,
  listContentPrograms,
  getContentProgram,
  saveContentProgram,
  setContentProgramState,
  getContentProgramResults,
  listContentDecisions,
  proposeFounderContentDecision,
  decideContentLearning,

  listSalesRecords,
  getSalesRecord,
  saveSalesRecord,
  moveSalesLead,
  sendSalesDraftEmail,
  sendSalesDraftMessage,
  getLeadChannels,
  syncSalesReplies,
  getSalesChat,
  sendSalesMessage,
  stopSalesRun,

  listCases,
  getCase,
  getCaseCapabilities,
  updateCaseDraft,
  proposeCaseAction,
  resolveCase,
  investigateCase,
  getCxConnection,
  configureCxConnection,
  syncCxConnection,

  listObservations,
  getObservation,
  saveObservation,
  setObservationStatus,
  checkObservation,
  sendObservationMessage,
  stopObservationCheck,

  listDecisionQueue,
  decideAction,
  answerRunPrompt,

  listWorkspaceOperations,
  listWorkspaceOperationCandidates,
  registerWorkspaceOperation,
  disableWorkspaceOperation,
  prepareWorkspaceOperation,
  proposeWorkspaceOperation,
  renewOperationProposal,
  listWorkspaceOperationActions,
  resolveWorkspaceOperation,

  getCompanyMcpConnection,
  saveCompanyMcpConnection,
  checkCompanyMcpConnection,
  removeCompanyMcpConnection,
  listPostgresConnections,
  savePostgresConnection,
  checkPostgresConnection,
  removePostgresConnection,
  listConnectedIntegrations,
  saveGmailConnection,
  checkGmailConnection,
  removeGmailConnection,
  saveFalConnection,
  checkFalConnection,
  removeFalConnection,
  savePosthogConnection,
  checkPosthogConnection,
  removePosthogConnection,
  saveLinearConnection,
  checkLinearConnection,
  removeLinearConnection,

  listWorkItems,
  getWorkItem,
  saveWorkItem,
  previewLinearImport,
  importLinearWork,
  decideConversationGoal,

  getArtifact,
  listArtifactVersions,
  getArtifactVersion,
  getCompanyContext,
  listWorkspaceArtifacts,
  createArtifact,
  updateArtifact,
  uploadMedia,

  listCreativeLibrary,
  registerCreativeReference,
  linkCreativeAsset,
  quoteMediaGeneration,
  proposeMediaGeneration,
  refreshMediaGeneration,
  listCreativeRuns,
  getCreativeRun,
  createCreativeRun,
  resumeCreativeRun,
  stopCreativeRun,
  selectCreativeRender,
  confirmCreativeReview,
  renderVideoProject,
  proposeCreativeAllowance,
  revokeCreativeAllowance,
  getCreativePolicy,
  setCreativePolicy,

  listVideoProjects,
  getVideoProject,
  createVideoProject,
  saveVideoProject,

  listCompanyLibrary,
  initializeCompanyLibrary,
  getCompanyLibraryDocument,
  saveCompanyLibraryDocument,
  getStudioCompanyContext,

  listOperatingDocuments,
  getOperatingDocument,
  saveOperatingDocument,

  getCxNotes,
  saveCxNotes,

  listNotifications,
  markNotificationRead,
  markAllNotificationsRead,
  listTroubles,

  getNativeRuntimes,
  getPlanUsage,
  getTurnReceipt,
  listRecentRuns,
  listSessionCommands,
  runSessionCommand,
  clearMissionSession,
  compactMissionSession,

  onWorkspaceUpdate,
  onMissionUpdate,
  onNotifications,

  onRunnerWork,
  claimRunnerWork,
  deliverRunnerCut,
  takeRunnerMessages,
  answerRunnerWork,
  reportRunnerTurn,
  callRunnerTool,
  getRunnerDesignJob,
  deliverRunnerDesign,
})

export type AppRouter = typeof appRouter
