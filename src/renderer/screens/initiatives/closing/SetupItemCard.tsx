import type { SetupItem } from '@quorvane/api-server'
import { Link } from 'react-router'
import { Button } from '../../../components/Button.tsx'
import { Chip } from '../../../components/Chip.tsx'
import styles from './closing.module.css'

/** Something that goes on by itself once the initiative is over. */
export const SetupItemCard = ({ item, onTurnOn }: { item: SetupItem; onTurnOn(id: string): void }) => (
  <div className={styles.item}>
    <span className={styles.label}>{item.kind === 'automation' ? 'Automation' : 'Observation'}</span>
    <span className={styles.name} title={item.name}>
      {item.name}
    </span>
    <State item={item} onTurnOn={onTurnOn} />
  </div>
)

function State({ item, onTurnOn }: { item: SetupItem; onTurnOn(id: string): void }) {
  if (item.kind === 'automation')
    return item.enabled ? (
      <Chip tone="ok">On</Chip>
    ) : (
      <Button size="small" onClick={() => onTurnOn(item.id)}>
        Turn on
      </Button>
    )
  if (item.status === 'planned')
    return (
      <Link to={`/observe/${encodeURIComponent(item.id)}`} className={styles.link}>
        Start observing
      </Link>
    )
  return <Chip tone="ok">{item.status === 'active' ? 'Observing' : item.status}</Chip>
}
