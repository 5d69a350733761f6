import { changeRuleAction, type PayloadOf } from '@quorvane/operating-contracts'
import type { ActionRow } from '../decisions/action-row.ts'
import { replace } from '../decisions/propose.ts'
import { tellConversation } from '../decisions/tell-conversation.ts'
import type { Store, Touch } from '../store/store.ts'
import { type Company, inForce } from './copies.ts'
import type { OperatingScope, OperatingSlug } from './records.ts'

type RuleChange = PayloadOf<typeof changeRuleAction.type>

/** A company with its own text follows no other, so a change for all companies would be approved here for nothing. */
export const reaches = ({ scope }: { scope: OperatingScope }, change: Pick<RuleChange, 'scope'>) =>
  change.scope === 'workspace' || scope !== 'workspace'

/** A suggestion is for the text that it was made from: one that moved on since is not overwritten. */
export function isOvertaken(store: Store, company: Company, change: RuleChange) {
  const followed = inForce(store, company, change.slug as OperatingSlug)
  return followed.content !== change.before || !reaches(followed, change)
}

export const changedSince = ({ title }: RuleChange) => `“${title}” changed since this was proposed.`

/** After a text changed: what can't be approved any more waits for nobody, and whoever proposed it may do so anew. */
export function endOvertaken(store: Store, touch: Touch, accountId: string) {
  const waiting = store.all<ActionRow>(
    `SELECT a.* FROM actions a JOIN workspaces w ON w.id = a.workspace_id
     WHERE w.owner_id = ? AND a.type = ? AND a.status = 'Pending' ORDER BY a.rowid`,
    accountId,
    changeRuleAction.type,
  )
  for (const action of waiting) {
    const change = changeRuleAction.payload.parse(JSON.parse(action.payload))
    if (!isOvertaken(store, { accountId, workspaceId: action.workspace_id }, change)) continue
    replace(store, touch, action.workspace_id, [action], changedSince(change))
    const text = `${changedSince(change)} Propose it anew if it is still needed.`
    tellConversation(store, touch, action, { what: 'Overtaken', text, agent: 'goes on' })
  }
}
