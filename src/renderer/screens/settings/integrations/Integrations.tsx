import type { ConnectedIntegration } from '@quorvane/api-server'
import { ChartLine, Clapperboard, Database, ListChecks, Mail, Megaphone, Server } from 'lucide-react'
import { useNavigate, useSearchParams } from 'react-router'
import { Chip } from '../../../components/Chip.tsx'
import { Drawer } from '../../../components/layout/Drawer.tsx'
import { List } from '../../../components/list/List.tsx'
import { ListRow } from '../../../components/list/ListRow.tsx'
import { useCompanyMcpConnection, useConnectedIntegration } from '../../../data/connected-integration.data.ts'
import type { LoadState } from '../../../data/load-state.ts'
import { CompanyMcpDetail } from './CompanyMcpDetail.tsx'
import { FalDetail } from './FalDetail.tsx'
import { GmailDetail } from './GmailDetail.tsx'
import { usePostgresConnections } from './integrations.data.ts'
import { LinearDetail } from './LinearDetail.tsx'
import { PostgresDetail } from './PostgresDetail.tsx'
import { PosthogDetail } from './PosthogDetail.tsx'
import { ZernioDetail } from './ZernioDetail.tsx'

/** By their keys other screens lead here: `?open=company-mcp`. */
const DETAILS = {
  'company-mcp': {
    title: 'Company tool server',
    about: 'Metrics, customers’ cases and operations of your own software',
    Icon: Server,
    Detail: CompanyMcpDetail,
  },
  postgres: {
    title: 'Postgres databases',
    about: 'Records that operations change. Agents read no numbers there',
    Icon: Database,
    Detail: PostgresDetail,
  },
  linear: { title: 'Linear', about: 'Issues to copy into Product', Icon: ListChecks, Detail: LinearDetail },
  gmail: { title: 'Gmail', about: 'Your address, for leads and customers', Icon: Mail, Detail: GmailDetail },
  posthog: {
    title: 'PostHog',
    about: 'What people do in your product, for your agents to read',
    Icon: ChartLine,
    Detail: PosthogDetail,
  },
  fal: {
    title: 'fal',
    about: 'Videos generated from a prompt or your images',
    Icon: Clapperboard,
    Detail: FalDetail,
  },
  zernio: {
    title: 'Social accounts',
    about: 'Posts, ads, comments and messages, through Zernio',
    Icon: Megaphone,
    Detail: ZernioDetail,
  },
}
export type IntegrationKey = keyof typeof DETAILS
const ALL = Object.keys(DETAILS) as IntegrationKey[]

interface IntegrationsProps {
  /** The screen that shows them: its address names the open one. */
  route: string
  only?: readonly IntegrationKey[]
}

/** What can be connected, and how each stands. */
export function Integrations({ route, only = ALL }: IntegrationsProps) {
  const [parameters] = useSearchParams()
  const navigate = useNavigate()
  const open = only.find(key => key === parameters.get('open'))
  return (
    <>
      <List label="Integrations" lines="two">
        {only.map(key => {
          const { title, about, Icon } = DETAILS[key]
          return (
            <ListRow
              key={key}
              title={title}
              to={`${route}?open=${key}`}
              current={key === open}
              lead={<Icon size={16} aria-hidden="true" />}
              detail={about}
              cells={[<State key={key} of={key} />]}
            />
          )
        })}
      </List>
      {open && <OpenDetail key={open} which={open} onClose={() => navigate(route, { replace: true })} />}
    </>
  )
}

/** Each asks for its own, so that a screen reads only what it shows. */
function State({ of }: { of: IntegrationKey }) {
  if (of === 'company-mcp') return <ToolServerState />
  if (of === 'postgres') return <DatabasesState />
  return <ServiceState integration={of} />
}

function ToolServerState() {
  const { connection, ...read } = useCompanyMcpConnection()
  return stateOf(read, connection && { ok: connection.status === 'Active', words: connection.status })
}

function DatabasesState() {
  const { items, ...read } = usePostgresConnections()
  const failed = items.filter(({ state }) => state === 'failed').length
  const words = failed ? `${failed} failed` : `${items.length} ready`
  return stateOf(read, items.length > 0 && { ok: !failed, words })
}

function ServiceState({ integration }: { integration: ConnectedIntegration['provider'] }) {
  const { connection, ...read } = useConnectedIntegration(integration)
  const ok = connection?.state === 'ready'
  return stateOf(read, connection && { ok, words: ok ? 'Ready' : 'Failed' })
}

function OpenDetail({ which, onClose }: { which: IntegrationKey; onClose(): void }) {
  const { title, Detail } = DETAILS[which]
  return (
    <Drawer label={title} width={560} keepsTyping onClose={onClose}>
      <Detail />
    </Drawer>
  )
}

function stateOf({ loading, error }: LoadState, state: { ok: boolean; words: string } | null | false) {
  if (state) return <Chip tone={state.ok ? 'ok' : 'crit'}>{state.words}</Chip>
  if (loading) return null
  return error ? <Chip tone="amb">Not readable</Chip> : 'Not connected'
}
