import type { ConnectedIntegration } from '@quorvane/api-server'
import { ChartLine, Clapperboard, Database, ListChecks, Mail, Megaphone, Server } from 'lucide-react'
import { useNavigate, useSearchParams } from 'react-router'
import { Chip } from '../../components/Chip.tsx'
import { Drawer } from '../../components/layout/Drawer.tsx'
import { List } from '../../components/list/List.tsx'
import { ListRow } from '../../components/list/ListRow.tsx'
import { PageTitle } from '../../components/PageTitle.tsx'
import { useConnectedIntegration } from '../../data/connected-integration.data.ts'
import type { LoadState } from '../../data/load-state.ts'
import { CompanyMcpDetail } from './integrations/CompanyMcpDetail.tsx'
import { FalDetail } from './integrations/FalDetail.tsx'
import { GmailDetail } from './integrations/GmailDetail.tsx'
import { useCompanyMcpConnection, usePostgresConnections } from './integrations/integrations.data.ts'
import { LinearDetail } from './integrations/LinearDetail.tsx'
import { PostgresDetail } from './integrations/PostgresDetail.tsx'
import { PosthogDetail } from './integrations/PosthogDetail.tsx'
import { ZernioDetail } from './integrations/ZernioDetail.tsx'
import styles from './Settings.module.css'

const ROUTE = '/settings/integrations'

/** By their keys other screens lead here: `?open=company-mcp`. */
const DETAILS = {
  'company-mcp': { title: 'Company tool server', Detail: CompanyMcpDetail },
  postgres: { title: 'Postgres databases', Detail: PostgresDetail },
  linear: { title: 'Linear', Detail: LinearDetail },
  gmail: { title: 'Gmail', Detail: GmailDetail },
  posthog: { title: 'PostHog', Detail: PosthogDetail },
  fal: { title: 'fal', Detail: FalDetail },
  zernio: { title: 'Social accounts', Detail: ZernioDetail },
}
type Key = keyof typeof DETAILS

export function SettingsIntegrations() {
  const [parameters] = useSearchParams()
  const navigate = useNavigate()
  const asked = parameters.get('open') ?? ''
  const open = Object.hasOwn(DETAILS, asked) ? (asked as Key) : null
  const { connection, ...toolServer } = useCompanyMcpConnection()
  const { items: databases, ...postgres } = usePostgresConnections()
  const linear = useConnectedIntegration('linear')
  const gmail = useConnectedIntegration('gmail')
  const posthog = useConnectedIntegration('posthog')
  const fal = useConnectedIntegration('fal')
  const zernio = useConnectedIntegration('zernio')
  const failed = databases.filter(({ state }) => state === 'failed').length
  const row = (key: Key) => ({
    title: DETAILS[key].title,
    to: `${ROUTE}?open=${key}`,
    current: key === open,
  })
  return (
    <div className={styles.general}>
      <PageTitle title="Integrations" />
      <List label="Integrations" lines="two">
        <ListRow
          {...row('company-mcp')}
          lead={<Server size={16} aria-hidden="true" />}
          detail="Metrics, customers’ cases and operations of your own software"
          cells={[
            stateOf(
              toolServer,
              connection && { ok: connection.status === 'Active', words: connection.status },
            ),
          ]}
        />
        <ListRow
          {...row('postgres')}
          lead={<Database size={16} aria-hidden="true" />}
          detail="Your company’s records, only read"
          cells={[
            stateOf(
              postgres,
              databases.length > 0 && {
                ok: !failed,
                words: failed ? `${failed} failed` : `${databases.length} ready`,
              },
            ),
          ]}
        />
        <ListRow
          {...row('linear')}
          lead={<ListChecks size={16} aria-hidden="true" />}
          detail="Issues to copy into Product"
          cells={[readiness(linear)]}
        />
        <ListRow
          {...row('gmail')}
          lead={<Mail size={16} aria-hidden="true" />}
          detail="Your address, for leads and customers"
          cells={[readiness(gmail)]}
        />
        <ListRow
          {...row('posthog')}
          lead={<ChartLine size={16} aria-hidden="true" />}
          detail="What people do in your product, for your agents to read"
          cells={[readiness(posthog)]}
        />
        <ListRow
          {...row('fal')}
          lead={<Clapperboard size={16} aria-hidden="true" />}
          detail="Videos generated from a prompt or your images"
          cells={[readiness(fal)]}
        />
        <ListRow
          {...row('zernio')}
          lead={<Megaphone size={16} aria-hidden="true" />}
          detail="Posts, ads, comments and messages, through Zernio"
          cells={[readiness(zernio)]}
        />
      </List>
      {open && <OpenDetail key={open} which={open} onClose={() => navigate(ROUTE, { replace: true })} />}
    </div>
  )
}

function OpenDetail({ which, onClose }: { which: Key; onClose(): void }) {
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

const readiness = ({
  connection,
  ...read
}: LoadState & { connection: Pick<ConnectedIntegration, 'state'> | null }) =>
  stateOf(
    read,
    connection && {
      ok: connection.state === 'ready',
      words: connection.state === 'ready' ? 'Ready' : 'Failed',
    },
  )
