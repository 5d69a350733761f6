import { OperationActionReview } from '../../settings/embed.ts'
import type { CardProps } from './card-props.ts'

/** Decided in its own review, which also says what stands in the way. */
export const OperationCard = ({
  payload,
  item: { id, actionHash, executionEnabled },
}: CardProps<'execute_workspace_mcp'>) => (
  <OperationActionReview
    action={{ id, actionHash, status: 'Pending', preview: payload, execution: null }}
    executionEnabled={executionEnabled}
  />
)
