import type { FC } from 'react'
import type { QueueItem } from '../../data/decision-queue.model.ts'
import type { CardProps } from './cards/card-props.ts'
import { CARDS } from './cards/cards.ts'

/** Exactly what approving an action covers. */
export function ActionPayload({ item }: { item: QueueItem }) {
  const { type, payload } = item.action
  const Card = CARDS[type] as FC<CardProps<typeof type>>
  return <Card payload={payload} item={item} />
}
