import { changeRuleAction } from '@quorvane/operating-contracts'
import { executor } from '../decisions/executor.ts'
import { Refusal } from '../refusal.ts'
import { inForce, saveCopy } from './copies.ts'
import type { OperatingSlug } from './records.ts'

/** The text becomes exactly what the founder read; one that moved on since the proposal is not overwritten. */
export const ruleChanger = executor(changeRuleAction, {
  local(
    { services: { store }, touch, accountId, action },
    { slug, title, scope, archive, before, after, reason },
  ) {
    const company = { accountId, workspaceId: action.workspace_id }
    const known = slug as OperatingSlug
    if (inForce(store, company, known, scope).content !== before)
      throw new Refusal('CONFLICT', `“${title}” changed since this was proposed. Ask for a new proposal.`)
    saveCopy(store, touch, company, { slug: known, scope, content: after, reason, source: 'agent' })
    return archive ? `“${title}” is archived.` : `“${title}” has its new text.`
  },
})
