import type { ActionKind, PayloadOf } from '@quorvane/operating-contracts'
import type { QueueItem } from '../../../data/decision-queue.model.ts'

export interface CardProps<Kind extends ActionKind> {
  payload: PayloadOf<Kind>
  item: QueueItem
}
