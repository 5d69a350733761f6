/** For a production. */
export const filmBrief = {
  version: 1 as const,
  revision: 0,
  title: 'Map',
  audience: 'Boaters',
  message: 'The map is there.',
  callToAction: 'Look',
  topic: '',
  durationSeconds: 10,
  criteria: [{ id: 'seen', description: 'It is seen.', blocking: true, evidenceKind: 'visual' as const }],
  referenceMediaIds: [],
  referenceHashes: {},
  companySourceVersionIds: [],
  candidateProjectIds: [],
}
