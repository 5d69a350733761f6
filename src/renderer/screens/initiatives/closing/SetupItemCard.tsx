/*
 * Shows one setup item as a row whose end depends on its kind and state: a link to start a planned
 * observation, a button for an automation that is off, otherwise a chip. Turning on goes through
 * `useTurnOn`; the row changes once the caller passes the item with `enabled` true.
 */
import type { SetupItem } from '@quorvane/api-server'
import type { ReactNode } from 'react'
import { Link } from 'react-router'
import { Button } from '../../../components/Button.tsx'
import { Chip } from '../../../components/Chip.tsx'
import { useTurnOn } from './closeout.data.ts'
import styles from './closing.module.css'

/** Something that goes on by itself once the initiative is over. */
export function SetupItemCard({ item }: { item: SetupItem }) {
  if (item.kind === 'observation')
    return (
      <Row kind="Observation" name={item.name}>
        {item.status === 'planned' ? (
          <Link to={`/observe/${encodeURIComponent(item.id)}`} className={styles.link}>
            Start observing
          </Link>
        ) : (
          <Chip tone="ok">{item.status === 'active' ? 'Observing' : item.status}</Chip>
        )}
      </Row>
    )
  return item.enabled ? (
    <Row kind="Automation" name={item.name}>
      <Chip tone="ok">On</Chip>
    </Row>
  ) : (
    <AutomationToTurnOn {...item} />
  )
}

/**
 * A component of its own, so each automation that is off has its own mutation, with its own busy
 * state and failure. Once the item is on, this unmounts and its failure message goes too.
 */
function AutomationToTurnOn({ id, name }: { id: string; name: string }) {
  const { turnOn, busy, error } = useTurnOn(id)
  return (
    <>
      <Row kind="Automation" name={name}>
        <Button size="small" busy={busy} onClick={turnOn}>
          Turn on
        </Button>
      </Row>
      {error && (
        <p role="alert" className={styles.failure}>
          {error}
        </p>
      )}
    </>
  )
}

const Row = ({ kind, name, children }: { kind: string; name: string; children: ReactNode }) => (
  <div className={styles.item}>
    <span className={styles.label}>{kind}</span>
    <span className={styles.name} title={name}>
      {name}
    </span>
    {children}
  </div>
)
