import type { QueueItem } from '../../data/decision-queue.model.ts'
import type { useDecisionQueue } from '../../data/decisions.data.ts'
import { PlanChangeApproval } from './PlanChangeApproval.tsx'

/** The plan changes among some decisions, each with its verdicts. */
export const PlanChanges = ({
  items,
  queue,
}: {
  items: readonly QueueItem[]
  queue: ReturnType<typeof useDecisionQueue>
}) =>
  items.map(
    ({ id, action }) =>
      action.type === 'change_initiative_plan' && (
        <PlanChangeApproval
          key={id}
          actionId={id}
          change={action.payload}
          decided={queue.decided.get(id)}
          deciding={queue.deciding}
          onApprove={queue.approve}
          onRevise={queue.revise}
          onReject={queue.reject}
        />
      ),
  )
