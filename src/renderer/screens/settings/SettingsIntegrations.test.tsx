import type { CompanyMcpConnection, PostgresConnection } from '@quorvane/api-server'
import { screen, waitFor, within } from '@testing-library/react'
import { expect, test } from 'vitest'
import { refusal } from '../../testing/api-stub.ts'
import { CREDIT, execution, proposal, TOOL_SERVER } from '../../testing/operations.ts'
import { renderScreen, WORKSPACE } from '../../testing/render-screen.tsx'
import { SettingsIntegrations } from './SettingsIntegrations.tsx'

const NOON = '2026-03-02T12:00:00Z'
const toolServer: CompanyMcpConnection = {
  id: 'server-1',
  status: 'Failed',
  url: 'https://tools.example.com/mcp',
  hasToken: true,
  lastCheck: {
    at: NOON,
    error: 'The tool server could not be reached.',
    server: 'Harbour tools',
    capabilities: [],
    operations: [],
    faults: [{ tool: 'run_sql', fault: 'Raw dispatch operations are not supported.' }],
  },
}
const database: PostgresConnection = {
  id: 'database-1',
  slug: 'postgres-1',
  state: 'ready',
  configuration: { label: 'Production', host: 'db', port: 5432, database: 'school', user: 'reader' },
  lastCheck: { at: NOON, error: null },
}
const connected = {
  getCompanyMcpConnection: toolServer,
  listPostgresConnections: [database],
  listConnectedIntegrations: [],
}
const at = (open: string) => ({ route: `/settings/integrations?open=${open}` })

test('the address opens a detail, and a key that names none opens none', async () => {
  const { user, address } = renderScreen(<SettingsIntegrations />, connected, at('toString'))
  await user.click(await screen.findByRole('link', { name: /Postgres databases.*1 ready/ }))
  expect(screen.getByRole('dialog', { name: 'Postgres databases' })).toBeVisible()
  expect(address()).toBe('/settings/integrations?open=postgres')
  await user.keyboard('{Escape}')
  expect(screen.queryByRole('dialog')).toBeNull()
  expect(address()).toBe('/settings/integrations')
})

test('one wrong metric of a tool is named, and its tool isn’t called unusable', async () => {
  const fault = { tool: 'read', metric: 'revenue', fault: 'revenue.goodDirection: is none of up, down' }
  const lastCheck = { ...toolServer.lastCheck, faults: [fault] }
  renderScreen(
    <SettingsIntegrations />,
    { ...connected, getCompanyMcpConnection: { ...toolServer, lastCheck } },
    at('company-mcp'),
  )
  expect(await screen.findByText('Problem with a metric: revenue')).toBeVisible()
  expect(screen.queryByText(/unusable contract/)).toBeNull()
})

test('a tool server says how it stands, and keeps its token only for its address', async () => {
  const { user, called } = renderScreen(
    <SettingsIntegrations />,
    {
      ...connected,
      saveCompanyMcpConnection: () => {
        throw refusal('BAD_REQUEST', 'The tool server does not accept this token.')
      },
    },
    at('company-mcp'),
  )
  const detail = screen.getByRole('dialog')
  await within(detail).findByText('The tool server could not be reached.')
  expect(within(detail).getByText('Not implemented by this server.')).toBeVisible()
  expect(within(detail).getByText('1 tool with an unusable contract')).toBeVisible()

  await user.click(within(detail).getByRole('button', { name: 'Change…' }))
  const save = screen.getByRole('button', { name: 'Check and save' })
  await user.click(save)
  await screen.findByText('The tool server does not accept this token.')
  await user.click(screen.getByRole('checkbox', { name: 'Delete the saved token' }))
  await user.click(save)
  await user.type(screen.getByRole('textbox', { name: 'Address' }), '/2')
  expect(screen.queryByRole('checkbox')).toBeNull()
  await user.type(screen.getByLabelText('Access token'), 'secret')
  await user.click(save)
  await waitFor(() =>
    expect(called('saveCompanyMcpConnection').map(call => call.input)).toEqual([
      { workspaceId: WORKSPACE.id, url: toolServer.url },
      { workspaceId: WORKSPACE.id, url: toolServer.url, token: null },
      { workspaceId: WORKSPACE.id, url: `${toolServer.url}/2`, token: 'secret' },
    ]),
  )
})

test('what is unconfirmed can be settled although the server stopped offering it', async () => {
  const lost = proposal({ status: 'Approved', execution: execution({ state: 'unconfirmed' }) })
  renderScreen(
    <SettingsIntegrations />,
    {
      ...connected,
      getCompanyMcpConnection: { ...toolServer, id: TOOL_SERVER },
      listWorkspaceOperations: [],
      listWorkspaceOperationActions: { items: [lost], executionEnabled: true },
    },
    at('company-mcp'),
  )
  expect(await screen.findByRole('button', { name: 'Applied' })).toBeEnabled()
})

test('a database is renamed without its address, and removed after a question', async () => {
  let label = 'Production'
  const { user, called } = renderScreen(
    <SettingsIntegrations />,
    {
      ...connected,
      listPostgresConnections: () => [{ ...database, configuration: { ...database.configuration, label } }],
      savePostgresConnection: given => {
        label = given.label
        return database
      },
    },
    at('postgres'),
  )
  await user.click(await screen.findByRole('button', { name: 'Change Production' }))
  await user.type(screen.getByRole('textbox', { name: 'Name' }), ' 2{Enter}')
  await user.click(await screen.findByRole('button', { name: 'Remove Production 2' }))
  expect(called('savePostgresConnection')[0]?.input).toEqual({
    workspaceId: WORKSPACE.id,
    connectionId: 'database-1',
    label: 'Production 2',
  })
  expect(called('removePostgresConnection')).toEqual([])
  await user.click(screen.getByRole('button', { name: 'Remove' }))
  await waitFor(() =>
    expect(called('removePostgresConnection')[0]?.input).toEqual({
      workspaceId: WORKSPACE.id,
      connectionId: 'database-1',
    }),
  )
})

test('Escape leaves a field with words in it before it closes the detail', async () => {
  const { user } = renderScreen(
    <SettingsIntegrations />,
    {
      ...connected,
      getCompanyMcpConnection: {
        ...toolServer,
        lastCheck: { ...toolServer.lastCheck, operations: ['Grant credit'] },
      },
      listWorkspaceOperations: [],
      listWorkspaceOperationActions: { items: [], executionEnabled: true },
      listWorkspaceOperationCandidates: {
        connectionRevision: '',
        operations: [{ contract: CREDIT, schemaHash: '' }],
      },
    },
    at('company-mcp'),
  )
  await user.click(await screen.findByRole('button', { name: 'Add an operation' }))
  const query = await screen.findByLabelText('Target query')
  await user.type(query, 'SELECT 1')
  await user.keyboard('{Escape}')
  expect(query).toHaveValue('SELECT 1')
  await user.keyboard('{Escape}')
  expect(screen.queryByRole('dialog')).toBeNull()
})

test('Linear is connected by a key that Linear accepts', async () => {
  const { user, called } = renderScreen(
    <SettingsIntegrations />,
    {
      ...connected,
      saveLinearConnection: () => {
        throw refusal('PRECONDITION_FAILED', 'Linear does not accept this API key.')
      },
    },
    at('linear'),
  )
  await user.click(await screen.findByRole('button', { name: 'Connect Linear' }))
  await user.type(screen.getByLabelText('API key'), 'lin_api_1')
  await user.click(screen.getByRole('button', { name: 'Check and connect' }))
  expect(await screen.findByText('Linear does not accept this API key.')).toBeVisible()
  expect(called('saveLinearConnection')[0]?.input).toEqual({ workspaceId: WORKSPACE.id, key: 'lin_api_1' })
})

test('social accounts say what to get where, and are chosen as they were seen', async () => {
  let isConnected = false
  const account = { status: 'active', publishing: 'available', privacyLevels: [] }
  const { user, called } = renderScreen(
    <SettingsIntegrations />,
    {
      ...connected,
      listConnectedIntegrations: () =>
        isConnected
          ? [
              {
                provider: 'zernio',
                state: 'ready',
                connectionId: 'zernio-1',
                metadata: { lastCheck: { at: NOON, error: null } },
              },
            ]
          : [],
      saveZernioConnection: () => {
        isConnected = true
        return {} as never
      },
      listSocialAccounts: () => ({
        connected: isConnected,
        connectionId: 'zernio-1',
        profileId: 'harbour',
        revision: 3,
        accounts: [
          { ...account, id: 'li', label: 'Havn', platform: 'linkedin' },
          { ...account, id: 'x', label: '@havn', platform: 'x', status: 'disconnected' },
        ],
        selectedIds: ['li', 'x'],
      }),
      listSocialProfiles: [{ id: 'harbour', name: 'Harbour' }],
      setSocialAccounts: undefined,
      startSocialConnect: { url: 'https://zernio.com/sign-in' },
    },
    at('zernio'),
  )
  await user.click(await screen.findByRole('button', { name: 'Connect Zernio' }))
  expect(screen.getByText(/make a key under Settings → API keys/)).toBeVisible()
  await user.type(screen.getByLabelText('API key'), 'sk_secret{Enter}')
  expect(await screen.findByText('@havn · X')).toBeVisible()
  expect(document.body).not.toHaveTextContent('sk_secret')
  await user.click(screen.getByRole('switch', { name: 'Publish to Havn' }))
  await waitFor(() =>
    expect(called('setSocialAccounts').map(call => call.input)).toEqual([
      { workspaceSlug: WORKSPACE.slug, connectionId: 'zernio-1', expectedRevision: 3, accountIds: ['x'] },
    ]),
  )
  await user.click(await screen.findByRole('button', { name: 'Reconnect' }))
  expect(await screen.findByRole('link', { name: 'Open the page' })).toHaveAttribute(
    'href',
    'https://zernio.com/sign-in',
  )
})

test('PostHog is connected by its address, project and key', async () => {
  const { user, called } = renderScreen(
    <SettingsIntegrations />,
    {
      ...connected,
      savePosthogConnection: () => {
        throw refusal('PRECONDITION_FAILED', 'PostHog refused.')
      },
    },
    at('posthog'),
  )
  await user.click(await screen.findByRole('button', { name: 'Connect PostHog' }))
  const submit = screen.getByRole('button', { name: 'Check and connect' })
  await user.type(screen.getByLabelText('API key'), 'phx_1')
  await user.type(screen.getByLabelText('Project number'), 'seven')
  expect(submit).toBeDisabled()
  await user.clear(screen.getByLabelText('Project number'))
  await user.type(screen.getByLabelText('Project number'), '7')
  await user.click(submit)
  expect(await screen.findByText('PostHog refused.')).toBeVisible()
  expect(called('savePosthogConnection')).toMatchObject([
    { input: { host: 'https://us.posthog.com', projectId: 7, key: 'phx_1' } },
  ])
})

test('a mailbox is read for customers’ letters only once the founder says so', async () => {
  let importedCases = 0
  const { user, called } = renderScreen(
    <SettingsIntegrations />,
    {
      ...connected,
      listConnectedIntegrations: [
        {
          provider: 'gmail',
          state: 'ready',
          connectionId: 'g',
          metadata: { email: 'ada@example.com', lastCheck: { at: NOON, error: null } },
        },
      ],
      getCxConnection: () => ({
        id: 'g',
        status: 'Active',
        importedCases,
        sync: { paused: !importedCases, initialScanDone: false, lastCompletedAt: null, lastError: null },
      }),
      configureCxConnection: () => undefined as never,
      syncCxConnection: () => {
        importedCases = 2
        return { imported: 2, more: false, skipped: false }
      },
    },
    at('gmail'),
  )
  await user.click(await screen.findByRole('button', { name: 'Bring in cases' }))
  await waitFor(() =>
    expect(called('configureCxConnection')).toMatchObject([
      { input: { configuration: { source: 'gmail', paused: false } } },
    ]),
  )
  await waitFor(() => expect(called('syncCxConnection')).toMatchObject([{ input: { connectionId: 'g' } }]))
  expect(await screen.findByText(/^2 cases · .* stay out\. /)).toBeVisible()
})
