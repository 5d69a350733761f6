import type { QueueItem } from '../../data/decision-queue.model.ts'
import type { useDecisionQueue } from '../../data/decisions.data.ts'
import { PlanChangeCard } from './PlanChangeCard.tsx'

/** The plan changes among some decisions, each with its verdicts. */
export const PlanChanges = ({
  items,
  queue,
}: {
  items: readonly QueueItem[]
  queue: ReturnType<typeof useDecisionQueue>
}) =>
  items.map(
    ({ id, planChange }) =>
      planChange && (
        <PlanChangeCard
          key={id}
          actionId={id}
          change={planChange}
          decided={queue.decided.get(id)}
          deciding={queue.deciding}
          onApprove={queue.approve}
          onRevise={queue.revise}
          onReject={queue.reject}
        />
      ),
  )
