import { adTroubles } from '../ads/ad-troubles.ts'
import { failedAgents, restingTroubles } from '../automations/agent-troubles.ts'
import { unsentBriefs } from '../automations/mail-briefs.ts'
import { caseTroubles, importTroubles } from '../cases/case-troubles.ts'
import { filmTroubles } from '../creative/shut-out.ts'
import { unconfirmedActions } from '../decisions/unconfirmed-actions.ts'
import { failedDesigns } from '../designs/failed-designs.ts'
import { connectionTroubles } from '../integrations/connection-troubles.ts'
import { accountTroubles } from '../social/account-troubles.ts'
import type { Store } from '../store/store.ts'
import { inWorkspace } from '../trpc.ts'
import type { Trouble } from './records.ts'

/**
 * Each defined in its domain's folder, and read from its own records at every look, so that it ends with what it tells
 * of. The most pressing first.
 */
const TROUBLES: ((store: Store, workspaceId: string) => Trouble[])[] = [
  adTroubles,
  connectionTroubles,
  accountTroubles,
  importTroubles,
  filmTroubles,
  unconfirmedActions,
  restingTroubles,
  caseTroubles,
  failedDesigns,
  failedAgents,
  unsentBriefs,
]

export const troublesIn = (store: Store, workspaceId: string): Trouble[] =>
  TROUBLES.flatMap(troublesOf => troublesOf(store, workspaceId))

export const listTroubles = inWorkspace.query(({ ctx: { store, workspace } }) =>
  troublesIn(store, workspace.id),
)
