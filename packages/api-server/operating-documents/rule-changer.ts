import { changeRuleAction } from '@quorvane/operating-contracts'
import { executor } from '../decisions/executor.ts'
import { Refusal } from '../refusal.ts'
import { saveCopy } from './copies.ts'
import { changedSince, endOvertaken, isOvertaken } from './overtaken.ts'
import type { OperatingSlug } from './records.ts'

/** The text becomes exactly what the founder read. */
export const ruleChanger = executor(changeRuleAction, {
  local({ services: { store }, touch, accountId, action }, change) {
    const { title, scope, archive, after, reason } = change
    const company = { accountId, workspaceId: action.workspace_id }
    if (isOvertaken(store, company, change))
      throw new Refusal('CONFLICT', `${changedSince(change)} Ask for a new proposal.`)
    const slug = change.slug as OperatingSlug
    saveCopy(store, touch, company, { slug, scope, content: after, reason, source: 'agent' })
    return archive ? `“${title}” is archived.` : `“${title}” has its new text.`
  },
  done: ({ services: { store }, touch, accountId }) => endOvertaken(store, touch, accountId),
})
