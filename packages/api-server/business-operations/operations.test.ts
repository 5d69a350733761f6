// A business operation from its registration to a settled outcome, against a real tool server and a real Postgres.
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { DAY_MS, type OperationPreparation } from '@quorvane/operating-contracts'
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest'
import { receiveCase } from '../cases/receive-case.ts'
import { checkConnections } from '../integrations/keep-checked.ts'
import { MARINA_QUERY } from '../testing/company-database.ts'
import { type CompanySystems, CREDIT_MARINA, startCompanySystems } from '../testing/company-tool-server.ts'
import { serverProgram } from '../testing/server-process.ts'
import {
  type Client,
  connect,
  connectDevice,
  startTestServer,
  type TestServer,
  until,
} from '../testing/test-server.ts'

let folder: string
let server: TestServer
let systems: CompanySystems
let client: Client
let token: string
let place: { workspaceId: string }
let workspaceSlug: string
let clock = 0

const start = () =>
  startTestServer({ folder, dispatchWaitMs: 15_000, now: () => new Date(Date.now() + clock) })

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'quorvane-operations-'))
  ;[server, systems] = await Promise.all([start(), startCompanySystems()])
})
afterAll(async () => {
  await Promise.all([server.close(), systems.close()])
  await rm(folder, { recursive: true, force: true })
})

let founders = 0
beforeEach(async () => {
  clock = 0
  Object.assign(systems.toolServer.state, {
    answer: null,
    calls: [],
    tools: [systems.toolServer.toolOf(CREDIT_MARINA)],
  })
  await systems.database.run(`
    INSERT INTO marinas VALUES ('marina-1', 'Ærø Harbour', 500, NULL)
    ON CONFLICT (id) DO UPDATE SET credit_cents = excluded.credit_cents`)
  const founder = await server.founder(`founder-${++founders}@example.com`)
  ;({ client, token } = founder)
  place = { workspaceId: founder.workspace.id }
  workspaceSlug = founder.workspaceSlug
})

async function connectSystems() {
  const { url, token } = systems.toolServer
  const { id: connectionId } = await client.saveCompanyMcpConnection.mutate({ ...place, url, token })
  const database = await client.savePostgresConnection.mutate({
    ...place,
    label: 'Harbour',
    address: systems.database.address,
  })
  return { connectionId, databaseId: database.id }
}

async function register(
  statement = MARINA_QUERY,
  known?: { operationId: string; expectedVersionId: string },
  at = 0,
) {
  const { connectionId, databaseId } = await connectSystems()
  const catalog = await client.listWorkspaceOperationCandidates.query({ ...place, connectionId })
  const { contract, schemaHash } = catalog.operations[at]!
  await client.registerWorkspaceOperation.mutate({
    ...place,
    registration: {
      connectionId,
      connectionRevision: catalog.connectionRevision,
      key: contract.key,
      schemaHash,
      target: { connectionId: databaseId, statement },
      ...known,
    },
  })
  return listed()
}

const listed = async () => (await client.listWorkspaceOperations.query(place))[0]!

async function prepare(given: Record<string, unknown> = { marina: ' marina-1 ', cents: 250 }) {
  const { operationId, versionId } = await listed()
  return client.prepareWorkspaceOperation.mutate({ ...place, operationId, versionId, arguments: given })
}

async function propose(): Promise<OperationPreparation> {
  await register()
  const { preparationId, document } = await prepare()
  await client.proposeWorkspaceOperation.mutate({ ...place, preparationId })
  await client.proposeWorkspaceOperation.mutate({ ...place, preparationId })
  return document
}

const proposal = async (from = client) => {
  const { items, executionEnabled } = await from.listWorkspaceOperationActions.query(place)
  expect(executionEnabled).toBe(true)
  expect(items).toHaveLength(1)
  return items[0]!
}

async function approve() {
  const { id: actionId, actionHash: expectedActionHash } = await proposal()
  return client.decideAction.mutate({ actionId, decision: 'approve', expectedActionHash })
}

const credit = async () =>
  (await systems.database.run(`SELECT credit_cents FROM marinas WHERE id = 'marina-1'`)).rows[0]!.credit_cents

it('goes the whole way: registered, prepared, proposed, approved, done once and confirmed', async () => {
  const document = await propose()
  expect(document).toMatchObject({
    arguments: { marina: 'marina-1', cents: 250 },
    target: { id: 'marina-1', label: 'Ærø Harbour', facts: { credit_cents: '500', note: null } },
  })
  expect(await proposal()).toMatchObject({
    status: 'Pending',
    preview: { preparation: document },
    execution: null,
  })
  expect(await credit()).toBe(500)
  expect(await approve()).toMatchObject({ dispatch: { status: 'Executed', error: false } })
  expect(await credit()).toBe(750)
  const { status, execution } = await proposal()
  expect(status).toBe('Executed')
  expect(execution).toMatchObject({
    state: 'succeeded',
    resolvedBy: 'source',
    outcome: {
      reply: { status: 'applied' },
      before: { facts: { credit_cents: '500' } },
      after: { facts: { credit_cents: '750' } },
      confirmation: 'changed',
    },
  })
  expect(systems.toolServer.state.calls).toEqual([execution!.id])
  expect(await news()).toEqual(['Completed: Credit a marina'])
})

const news = async () =>
  (await client.listNotifications.query(place)).items
    .filter(({ readAt }) => !readAt)
    .map(({ title }) => title)

const initiative = () => client.startMission.mutate({ workspaceSlug, objective: 'Thank the marinas' })
async function agentAtWork(begin: () => Promise<{ sessionId: string }> = initiative) {
  await connectDevice(client)
  const { sessionId } = await begin()
  const executionId = (await client.getMission.query({ sessionId })).run!.id
  let calls = 0
  const use = async (name: string, input: object) =>
    (await client.callRunnerTool.mutate({ executionId, callId: `${calls++}`, name, input })).answer
  return { sessionId, executionId, use }
}

function offerRefund() {
  const refund = systems.toolServer.toolOf({ ...CREDIT_MARINA, key: 'refund_marina', title: 'Refund' })
  systems.toolServer.state.tools.push(refund)
}

it('lets an agent ask for it in its conversation, and tells it what came of it', async () => {
  await register()
  const { sessionId, executionId, use } = await agentAtWork()
  const [operation] = (await use('list_operations', {})) as { fields: { key: string }[] }[]
  expect(operation!.fields.map(field => field.key)).toEqual(['marina', 'cents', 'reason'])
  const { operationId, versionId } = await listed()
  const prepareWith = (given: object) =>
    use('prepare_operation', { operationId, versionId, arguments: { marina: 'marina-1', ...given } })
  await expect(prepareWith({ cents: 5, request: 'mine' })).rejects.toThrow(/request/)
  const { preparationId, target } = (await prepareWith({ cents: 250 })) as {
    preparationId: string
    target: object
  }
  expect(target).toMatchObject({ label: 'Ærø Harbour', facts: { credit_cents: '500' } })
  const proposed = await use('propose_operation', { preparationId })
  expect(await use('propose_operation', { preparationId })).toEqual(proposed)
  expect(await client.listDecisionQueue.query({ workspaceSlug })).toMatchObject([{ missionId: sessionId }])
  expect(await credit()).toBe(500)
  await approve()
  expect(await credit()).toBe(750)
  const told = await client.takeRunnerMessages.mutate({ executionId })
  expect(told.at(-1)!.content).toContain('The tool server made the change.')
  expect(await news()).toEqual([])
  // Whoever is asked for the same again, in whichever talk, hears that it was done, and when by the clock of their letters.
  await client.updateAccountTimezone.mutate({ timezone: 'Asia/Tokyo' })
  const at = expect.stringMatching(/\+09:00$/)
  const done = { operation: CREDIT_MARINA.title, status: 'Executed', at, arguments: { cents: 250 } }
  expect(await prepareWith({ cents: 250 })).toMatchObject({ earlier: [done] })
  // So does whoever would pay it back in another way.
  offerRefund()
  await register(MARINA_QUERY, undefined, 1)
  const other = (await client.listWorkspaceOperations.query(place)).find(
    one => one.operationId !== operationId,
  )!
  const repeated = { operationId: other.operationId, versionId: other.versionId }
  const given = { marina: 'marina-1', cents: 250 }
  expect(await use('prepare_operation', { ...repeated, arguments: given })).toMatchObject({ earlier: [done] })
})

it.each(['reject', 'approve'] as const)(
  'leaves no answer ready that tells a customer of what was not done: %s',
  async decision => {
    await register()
    const { store } = server.server.services
    const messages = [{ author: 'customer' as const, content: 'Where is my credit?', at: '2026-03-02' }]
    const reported = { title: 'Credit', customerRef: 'Eva', topic: '', messages }
    const caseId = store.write(touch =>
      receiveCase(store, touch, place.workspaceId, reported, { wakes: false }),
    )
    const { use } = await agentAtWork(async () => {
      const { automations } = await client.listAutomations.query({ workspaceSlug })
      const { id } = automations.find(({ config }) => config.name === 'Support')!
      const { runId } = await client.runAutomation.mutate({ workspaceSlug, id, caseId })
      const run = await client.getAutomationConversation.query({ workspaceSlug, runId })
      return { sessionId: run.conversationId }
    })
    const { preparationId } = await prepare()
    await use('propose_operation', { preparationId })
    const found = { summary: 'We forgot it.', nextStep: 'Answer.', disposition: 'needs_reply' }
    await use('report_case', { ...found, verification: { status: 'verified' }, reply: 'You have it.' })
    const offered = async () => (await client.getCase.query({ caseId })).suggestions
    expect(await offered()).toHaveLength(1)
    systems.toolServer.state.answer = async () => ({ status: 'rejected' })
    const { id: actionId, actionHash: expectedActionHash } = await proposal()
    await client.decideAction.mutate({ actionId, decision, expectedActionHash })
    expect(await offered()).toEqual([])
  },
)

it('does two things to a record that were asked for together, but none of them twice', async () => {
  offerRefund()
  await register()
  await register(MARINA_QUERY, undefined, 1)
  const { use } = await agentAtWork()
  const operations = await client.listWorkspaceOperations.query(place)
  for (const { operationId, versionId } of [...operations, operations[0]!]) {
    const given = { marina: 'marina-1', cents: 250 }
    const prepared = await use('prepare_operation', { operationId, versionId, arguments: given })
    await use('propose_operation', { preparationId: (prepared as { preparationId: string }).preparationId })
  }
  const { items } = await client.listWorkspaceOperationActions.query(place)
  for (const { id: actionId, actionHash: expectedActionHash } of items)
    await client.decideAction.mutate({ actionId, decision: 'approve', expectedActionHash })
  const { items: decided } = await client.listWorkspaceOperationActions.query(place)
  expect(decided.map(({ status }) => status)).toEqual(['Executed', 'Executed', 'Failed'])
  expect(await credit()).toBe(1000)
})

it('makes no second change of a record while the first is on its way', async () => {
  await propose()
  const { preparationId } = await prepare()
  await client.proposeWorkspaceOperation.mutate({ ...place, preparationId })
  const { items } = await client.listWorkspaceOperationActions.query(place)
  await Promise.allSettled(
    items.map(({ id: actionId, actionHash: expectedActionHash }) =>
      client.decideAction.mutate({ actionId, decision: 'approve', expectedActionHash }),
    ),
  )
  expect(await credit()).toBe(750)
})

it('does nothing to a record that changed after the review', async () => {
  await propose()
  await systems.database.run(`UPDATE marinas SET credit_cents = 501 WHERE id = 'marina-1'`)
  expect(await approve()).toMatchObject({ dispatch: { status: 'Failed' } })
  expect((await proposal()).execution).toMatchObject({
    state: 'failed',
    summary: expect.stringContaining('changed since you reviewed it (credit cents)'),
  })
  expect(systems.toolServer.state.calls).toEqual([])
  // As it says: the founder asks for a new review, and presses once too often.
  const actionId = (await proposal()).id
  for (const _press of [1, 2]) await client.renewOperationProposal.mutate({ ...place, actionId })
  const { items } = await client.listWorkspaceOperationActions.query(place)
  expect(items.map(({ status }) => status)).toEqual(['Pending', 'Superseded', 'Failed'])
  const { id, actionHash: expectedActionHash } = items[0]!
  await client.decideAction.mutate({ actionId: id, decision: 'approve', expectedActionHash })
  expect(await credit()).toBe(751)
})

it('lets an expired review neither be proposed nor approved, but prepared anew', async () => {
  const { arguments: given } = await propose()
  const { preparationId } = await prepare()
  clock = 8 * DAY_MS
  await expect(approve()).rejects.toThrow('This review expired')
  await expect(client.proposeWorkspaceOperation.mutate({ ...place, preparationId })).rejects.toThrow(
    'expired',
  )
  await systems.database.run(`UPDATE marinas SET credit_cents = 501 WHERE id = 'marina-1'`)
  await client.renewOperationProposal.mutate({ ...place, actionId: (await proposal()).id })
  const { items } = await client.listWorkspaceOperationActions.query(place)
  expect(items.map(({ status }) => status)).toEqual(['Pending', 'Superseded'])
  const { id: actionId, actionHash: expectedActionHash, preview } = items[0]!
  expect(preview!.preparation).toMatchObject({ arguments: given, target: { facts: { credit_cents: '501' } } })
  await client.decideAction.mutate({ actionId, decision: 'approve', expectedActionHash })
  expect(await credit()).toBe(751)
})

it('refuses an approval once the operation was disabled, and runs it again only from a new review', async () => {
  await propose()
  const { operationId, versionId } = await listed()
  const disable = () =>
    client.disableWorkspaceOperation.mutate({ ...place, operationId, expectedVersionId: versionId })
  await disable()
  await expect(disable()).rejects.toThrow('changed since you opened it')
  expect(await listed()).toMatchObject({ available: false, definition: { enabled: false } })
  await expect(approve()).rejects.toThrow('operation changed')
  await expect(prepare()).rejects.toThrow('disabled')
})

it('notices that the tool changed under an approved operation', async () => {
  await propose()
  const changed = { ...CREDIT_MARINA, description: 'Takes everything.' }
  systems.toolServer.state.tools = [systems.toolServer.toolOf(changed)]
  expect(await approve()).toMatchObject({
    dispatch: { status: 'Failed', resultSummary: expect.stringContaining('Nothing was done') },
  })
  expect(systems.toolServer.state.calls).toEqual([])
  await expect(prepare()).rejects.toThrow('changed this operation')
  const { operationId, versionId, available } = await listed()
  expect(available).toBe(false)
  await expect(register()).rejects.toThrow('registered already')
  // The database was connected anew by each registration; the operation now reads the last one.
  expect(await register(MARINA_QUERY, { operationId, expectedVersionId: versionId })).toMatchObject({
    operationId,
    available: true,
    definition: { contract: { description: 'Takes everything.' } },
  })
})

it('goes on by itself when the tool server is back after a failed check', async () => {
  await propose()
  const { tools } = systems.toolServer.state
  systems.toolServer.state.tools = Array(600).fill(tools[0])
  expect(await client.checkCompanyMcpConnection.mutate(place)).toMatchObject({ status: 'Failed' })
  await expect(approve()).rejects.toThrow('can’t be used now')
  await checkConnections(server.server.services)
  expect(await client.getCompanyMcpConnection.query(place)).toMatchObject({ status: 'Failed' })
  systems.toolServer.state.tools = tools
  await checkConnections(server.server.services)
  expect(await approve()).toMatchObject({ dispatch: { status: 'Executed' } })
})

it.each<[string, () => Promise<unknown>, object]>([
  [
    'rejects',
    async () => ({ status: 'rejected', message: 'No such\u202e marina' }),
    { state: 'failed', summary: expect.stringContaining('No such\ufffd marina') },
  ],
  [
    'did it before',
    async () => ({ status: 'already_applied' }),
    { state: 'succeeded', outcome: { confirmation: 'changed' } },
  ],
  [
    'fails',
    () => Promise.reject(new Error('boom')),
    { state: 'unconfirmed', outcome: { confirmation: 'changed', reply: null } },
  ],
  [
    'says something else',
    async () => ({ status: '<b>done</b>' }),
    { state: 'unconfirmed', resolvedBy: null },
  ],
  ['answers without end', async () => 'x'.repeat(5_000_000), { state: 'unconfirmed' }],
])('settles by the answer when the tool %s', async (_what, answer, execution) => {
  await propose()
  systems.toolServer.state.answer = answer
  await approve()
  expect((await proposal()).execution).toMatchObject(execution)
})

it('leaves to the founder what was under way when the server ended, and never repeats it', async () => {
  await propose()
  systems.toolServer.state.answer = () => new Promise(() => {})
  await server.close()
  const program = await serverProgram('operations-test')
  const { address, process } = await program(folder)
  client = connect(address, token)
  approve().catch(() => {})
  await until(async () => systems.toolServer.state.calls.length === 1)
  const ended = new Promise(resolve => process.once('exit', resolve))
  process.kill('SIGKILL')
  await ended
  server = await start()
  client = connect(server.address, token)
  const { execution } = await proposal()
  expect(execution).toMatchObject({ state: 'unconfirmed', attempts: 1 })
  await expect(client.removeCompanyMcpConnection.mutate(place)).rejects.toThrow(/Settle it first/)
  const { preparationId } = await prepare()
  await client.proposeWorkspaceOperation.mutate({ ...place, preparationId })
  const proposals = async () => (await client.listWorkspaceOperationActions.query(place)).items
  const second = (await proposals()).find(({ status }) => status === 'Pending')!
  await expect(
    client.decideAction.mutate({
      actionId: second.id,
      decision: 'approve',
      expectedActionHash: second.actionHash,
    }),
  ).rejects.toMatchObject({ data: { place: '/settings/integrations?open=company-mcp' } })
  await client.resolveWorkspaceOperation.mutate({ ...place, executionId: execution!.id, applied: true })
  expect((await proposals()).find(({ id }) => id !== second.id)).toMatchObject({
    status: 'Executed',
    execution: { state: 'succeeded', resolvedBy: 'founder' },
  })
  expect(systems.toolServer.state.calls).toHaveLength(1)
})

it.each([
  ['SELECT m.id, m.name FROM marinas m WHERE m.id = $1', /columns id and label/],
  ['SELECT m.id, m.name AS label FROM marina m WHERE m.id = $1', /"marina" does not exist/],
  ['DELETE FROM marinas WHERE id = $1', /only read/],
  [`SELECT m.id, m.name AS label FROM marinas m WHERE m.id = 'marina-2'`, /look for \$1/],
])('registers no target query such as %s', async (statement, refusal) => {
  await expect(register(statement)).rejects.toThrow(refusal)
  expect(await client.listWorkspaceOperations.query(place)).toEqual([])
})

it.each([
  [{ marina: 'marina-9', cents: 1 }, /No record/],
  [{ marina: 'marina-1', cents: 0 }, /cents/],
  [{ marina: 'marina-1', cents: 1, request: 'mine' }, /request/],
  [{ marina: `' OR '1'='1`, cents: 1 }, /No record/],
])('prepares nothing for %j', async (given, refusal) => {
  await register()
  await expect(prepare(given)).rejects.toThrow(refusal)
})

it('never acts on another record than the one that was named', async () => {
  await register(
    `SELECT m.id, m.name AS label FROM marinas m WHERE $1::text IS NOT NULL ORDER BY id DESC LIMIT 1`,
  )
  await expect(prepare()).rejects.toThrow('exactly the record')
})
