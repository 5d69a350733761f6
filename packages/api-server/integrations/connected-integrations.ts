import { inWorkspaceById } from '../trpc.ts'
import { falConnections } from './fal-connection.ts'
import { gmailConnections } from './gmail-connection.ts'
import { linearConnections } from './linear-connection.ts'
import { posthogConnections } from './posthog-connection.ts'
import type { ConnectedIntegration } from './records.ts'
import { zernioConnections } from './zernio-connection.ts'

/** The services that a workspace is connected to, by their provider. */
export const listConnectedIntegrations = inWorkspaceById.query(
  ({ ctx: { store, workspace } }): ConnectedIntegration[] => [
    ...linearConnections(store, workspace.id),
    ...gmailConnections(store, workspace.id),
    ...zernioConnections(store, workspace.id),
    ...falConnections(store, workspace.id),
    ...posthogConnections(store, workspace.id),
  ],
)
