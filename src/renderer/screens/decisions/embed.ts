// What other rooms show of the decisions that wait in them.
export { ActionRow } from './ActionRow.tsx'
export { DecisionQueue } from './DecisionQueue.tsx'
export { OPERATING_SCOPE_LABELS, PendingRuleChanges, pendingRuleChanges } from './PendingRuleChanges.tsx'
export { PlanChanges } from './PlanChanges.tsx'
export { useQueueWalk } from './queue-walk.ts'
