import { useWorkspace } from '../../lib/workspace.tsx'
import { OperationsInbox } from './OperationsInbox.tsx'

/** What customers wrote; each workspace with views and searches of its own. */
export function Operations() {
  const workspaceId = useWorkspace()?.workspaceId ?? null
  return <OperationsInbox key={workspaceId} workspaceId={workspaceId} />
}
