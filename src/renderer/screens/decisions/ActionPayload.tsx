import type { FC } from 'react'
import type { QueueItem } from '../../data/decision-queue.model.ts'
import styles from './actions.module.css'
import { CARDS, type CardProps } from './cards/cards.ts'
import { ExactRecord } from './cards/ExactRecord.tsx'

/** These are read in a review of their own, which stands for the exact record. */
const REVIEWED = ['execute_workspace_mcp', 'approve_initiative_plan', 'generate_media']

/** Exactly what approving an action covers. */
export function ActionPayload({ item }: { item: QueueItem }) {
  const { type, payload } = item.action
  const Card = CARDS[type] as FC<CardProps<typeof type>>
  return (
    <>
      <Card payload={payload} item={item} />
      {!REVIEWED.includes(type) && (
        <details className={styles.exact}>
          <summary>Exact record</summary>
          {type !== 'unknown' && <ExactRecord value={item.payload} />}
          <code className={styles.hash}>{item.actionHash}</code>
        </details>
      )}
    </>
  )
}
