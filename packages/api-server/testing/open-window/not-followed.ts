/** Reads that no change needs to tell of. */
export const NOT_FOLLOWED = new Set([
  // No screen keeps them open.
  'listOutcomes',
  'listRecentRuns',
  'listLatestReadings',
  'getInitiativeDesignSource',
  'getRunnerDesignJob',
  'getStudioCompanyContext',
  'readInsightMetrics',
  'previewLinearImport',
  'quoteMediaGeneration',
  'lookupCompanyWebsite',
  // From when a screen may ask, their answer stays.
  'getTurnReceipt',
  'getMissionStep',
  'getInitiativeDesignScreens',
  // The room that reads it hears through `getMission` of what changes in it.
  'getEarlierTalk',
  // They ask devices and networks, and are read again by a clock or a button.
  'getNativeRuntimes',
  'getPlanUsage',
  'listSessionCommands',
  'listOutsidePosts',
  'listChannelResults',
  'listAdOptions',
  'listSocialProfiles',
  'getLeadChannels',
])
