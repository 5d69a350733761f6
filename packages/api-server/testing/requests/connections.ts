import type { Company, Requests } from './company.ts'

async function importable({ founder, own, keys }: Company) {
  await founder.saveLinearConnection(keys.linear)
  const teamIds = ['harbour']
  const { connectionRevision } = await founder.previewLinearImport({ ...own, teamIds })
  return { ...own, teamIds, issueIds: ['berths'], expectedConnectionRevision: connectionRevision }
}

async function registration({ founder, place, keys, statement }: Company) {
  const { id: connectionId } = await founder.saveCompanyMcpConnection(keys.tools)
  const database = await founder.savePostgresConnection(keys.database)
  const { operations, connectionRevision } = await founder.listWorkspaceOperationCandidates({
    ...place,
    connectionId,
  })
  const { contract, schemaHash } = operations[0]!
  const target = { connectionId: database.id, statement }
  return {
    ...place,
    registration: { connectionId, connectionRevision, key: contract.key, schemaHash, target },
  }
}

async function credit(company: Company) {
  const { founder, place } = company
  await founder.registerWorkspaceOperation(await registration(company))
  const [operation] = await founder.listWorkspaceOperations(place)
  const { operationId, versionId } = operation!
  return { ...place, operationId, versionId, arguments: { marina: 'marina-1', cents: 250 } }
}

async function customer({ founder, own, keys, desk }: Company) {
  const { id: connectionId } = await founder.saveCompanyMcpConnection(keys.desk)
  desk.writes(crypto.randomUUID(), 'Where is my berth?')
  return { ...own, connectionId }
}

const after = (connect: (company: Company) => Promise<unknown>) => async (company: Company) => {
  await connect(company)
  return company.place
}
const gmail = after(({ founder, keys }) => founder.saveGmailConnection(keys.gmail))
const fal = after(({ founder, keys }) => founder.saveFalConnection(keys.fal))
const posthog = after(({ founder, keys }) => founder.savePosthogConnection(keys.posthog))
const linear = after(({ founder, keys }) => founder.saveLinearConnection(keys.linear))

export const ofConnections: Requests = {
  saveGmailConnection: async ({ keys }) => keys.gmail,
  saveFalConnection: async ({ keys }) => keys.fal,
  savePosthogConnection: async ({ keys }) => keys.posthog,
  saveLinearConnection: async ({ keys }) => keys.linear,
  saveCompanyMcpConnection: async ({ keys }) => keys.tools,
  savePostgresConnection: async ({ keys }) => keys.database,
  checkGmailConnection: gmail,
  removeGmailConnection: gmail,
  checkFalConnection: fal,
  removeFalConnection: fal,
  checkPosthogConnection: posthog,
  removePosthogConnection: posthog,
  checkLinearConnection: linear,
  removeLinearConnection: linear,
  importLinearWork: async company => ({ ...(await importable(company)), operationId: 'import' }),
  registerWorkspaceOperation: registration,
  prepareWorkspaceOperation: credit,
  async renewOperationProposal(company) {
    const { founder, place } = company
    const { preparationId } = await founder.prepareWorkspaceOperation(await credit(company))
    await founder.proposeWorkspaceOperation({ ...place, preparationId })
    const { items } = await founder.listWorkspaceOperationActions(place)
    return { ...place, actionId: items[0]!.id }
  },
  saveCxNotes: async ({ own }) => ({ ...own, content: 'Be kind.', expectedRevision: '', reason: '' }),
  syncCxConnection: customer,
  async configureCxConnection(company) {
    await customer(company)
    return { ...company.own, configuration: { source: 'company-mcp', paused: true } }
  },
  async proposeCaseAction(company) {
    const { founder, own } = company
    await founder.syncCxConnection(await customer(company))
    const { items } = await founder.listCases({ ...own, filter: 'open' })
    const { id: caseId, work } = await founder.getCase({ caseId: items[0]!.id })
    const { workflowRevision, draftEventId } = await founder.updateCaseDraft({
      ...own,
      caseId,
      expectedWorkflowRevision: work.revision,
      draft: { kind: 'send_reply', content: 'At the north pier.' },
    })
    return { ...own, caseId, expectedWorkflowRevision: workflowRevision, draftEventId, kind: 'send_reply' }
  },
}
