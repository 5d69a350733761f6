/*
 * Shows the company's tool server: an invitation to connect it, or its address, last check,
 * operations and removal. `ConnectionDetail` receives the state of the reading and chooses among
 * the parts passed to it, with `Connected` drawing the server once there is a connection. What the
 * server can do is taken from its last check and not asked of it on display. The guide for
 * developers is loaded separately, when somebody opens it.
 */
import type { CompanyMcpConnection } from '@quorvane/api-server'
import { lazy, Suspense, useState } from 'react'
import { Button } from '../../../components/Button.tsx'
import { Chip } from '../../../components/Chip.tsx'
import { Setting, SettingList } from '../../../components/layout/SettingList.tsx'
import { Section } from '../../../components/Section.tsx'
import { useCompanyMcpConnection } from '../../../data/connected-integration.data.ts'
import { loadPart } from '../../../lib/load-part.ts'
import { useOperationProposals } from '../business-operations/operations.data.ts'
import { ServerOperations } from '../business-operations/ServerOperations.tsx'
import { ConnectionDetail } from './ConnectionDetail.tsx'
import { Disconnect } from './Disconnect.tsx'
import { faultsSummary } from './faults-summary.ts'
import { useConnectionChanges } from './integrations.data.ts'
import styles from './integrations.module.css'
import { LastCheck } from './LastCheck.tsx'
import { SupportSetting } from './SupportSetting.tsx'
import { ToolServerDialog } from './ToolServerDialog.tsx'

/** The company's own tool server: how it is reached, and what it can do. */
export function CompanyMcpDetail() {
  // Spread whole into `ConnectionDetail`, and its connection also goes to the dialog, so the same
  // dialog can start from an existing server or from none.
  const read = useCompanyMcpConnection()
  return (
    <ConnectionDetail
      {...read}
      connect="Connect the tool server"
      why={
        <>
          Your own software can offer your metrics, your customers’ conversations and operations such as
          granting credit. Each operation is proposed; none happens before you approve it. <Guide />
        </>
      }
      connected={(connection, edit) => <Connected connection={connection} onEdit={edit} />}
      dialog={close => <ToolServerDialog connection={read.connection} onClose={close} />}
    />
  )
}

/**
 * Must stay outside the components: created during a render, it would be a new component type each
 * time, and React would throw away the open guide and its state.
 */
const ToolServerGuide = lazy(() => loadPart(() => import('./ToolServerGuide.tsx')))

/**
 * Used both in the invitation and in the connected view, each with its own open state. The guide
 * is rendered only while open, which is also what first triggers its loading. `Suspense` has no
 * fallback, so nothing shows in the meantime, and the button stays because it stands outside.
 */
function Guide() {
  const [isOpen, setOpen] = useState(false)
  return (
    <>
      <Button variant="quiet" size="small" onClick={() => setOpen(true)}>
        What a server can offer
      </Button>
      <Suspense>{isOpen && <ToolServerGuide onClose={() => setOpen(false)} />}</Suspense>
    </>
  )
}

/**
 * A component of its own, so that its hooks run with a connection at hand and the proposals are
 * not read from here before one exists.
 */
function Connected({ connection, onEdit }: { connection: CompanyMcpConnection; onEdit(): void }) {
  const { id, status, url, hasToken, lastCheck } = connection
  // With no operations in the last check, a single proposal whose execution is `unconfirmed` still
  // brings up `ServerOperations`; one that is queued, failed or has no execution does not. The
  // state alone decides here, not which connection the proposal belongs to.
  const proposals = useOperationProposals()
  // A server may stop offering what was already asked of it; the founder must still be able to settle that.
  const isUnsettled = proposals.items.some(({ execution }) => execution?.state === 'unconfirmed')
  // Both are handed on uncalled: `LastCheck` and `Disconnect` run them when asked and bring their
  // own words for a failure.
  const { checkToolServer, removeToolServer } = useConnectionChanges()
  return (
    <div className={styles.detail}>
      <SettingList>
        <Setting
          label={lastCheck.server ?? 'Tool server'}
          note={
            <>
              <code>{url}</code>
              <br />
              {hasToken ? 'With an access token, which is never shown again' : 'Without an access token'}
            </>
          }
        >
          <Chip tone={status === 'Active' ? 'ok' : 'crit'}>{status}</Chip>
          <Button size="small" onClick={onEdit}>
            Change…
          </Button>
        </Setting>
        <LastCheck last={lastCheck} onCheck={checkToolServer} fallback="The server could not be checked." />
        <SupportSetting source="company-mcp" />
        <Setting
          label="Metrics"
          note={
            lastCheck.capabilities.includes('metrics')
              ? 'Read once a day, and whenever you refresh them'
              : 'Not offered by this server. Your agents can put numbers on record without it'
          }
        />
        <Setting label="For its developers">
          <Guide />
        </Setting>
      </SettingList>

      {lastCheck.operations.length > 0 || isUnsettled ? (
        <ServerOperations connectionId={id} />
      ) : (
        <Section label="Operations">
          <p className={styles.quiet}>Not implemented by this server.</p>
        </Section>
      )}
      {lastCheck.faults.length > 0 && (
        <details className={styles.faults}>
          <summary>{faultsSummary(lastCheck.faults)}</summary>
          <dl>
            {lastCheck.faults.map(({ tool, fault }) => (
              <div key={`${tool} ${fault}`}>
                <dt>
                  <code>{tool}</code>
                </dt>
                <dd>{fault}</dd>
              </div>
            ))}
          </dl>
        </details>
      )}

      <Disconnect
        name="the tool server"
        description="Its address and token are deleted, and so are the operations registered with it. Nothing changes in your company’s systems."
        onDisconnect={removeToolServer}
        fallback="The server could not be disconnected."
      />
    </div>
  )
}
