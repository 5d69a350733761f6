// A live page of the library: how agents work for this company, as its records stand.
import { sha256 } from '../decisions/action-hash.ts'
import { SLUGS } from '../operating-documents/baseline/baseline.ts'
import { inForce } from '../operating-documents/copies.ts'
import { chosenPosture } from '../operating-documents/posture.ts'
import type { OperatingScope } from '../operating-documents/records.ts'
import type { Store } from '../store/store.ts'
import { choicesIn } from '../turns/given/operating-documents.ts'
import type { WorkspaceRow } from '../workspaces/workspace.ts'
import type { LibraryDocumentWithContent } from './records.ts'

export const AGREEMENTS = 'agreements'

const WHOSE: Record<OperatingScope, string> = {
  workspace: 'written for this company',
  account: 'written for all your companies',
  baseline: 'as Quorvane suggests it',
}

export function agreements(
  store: Store,
  { id, owner_id, created_at }: WorkspaceRow,
): LibraryDocumentWithContent {
  const company = { accountId: owner_id, workspaceId: id }
  const followed = SLUGS.map(slug => inForce(store, company, slug)).filter(one => !one.archived)
  const choices = choicesIn(chosenPosture(store, company))
  const content = [
    'What you and the agents of this company have agreed on. Every agent is told of it before it begins.',
    ...(choices ? [`## Your choices\n\n${choices}`] : []),
    `## Operating documents\n\n${followed.map(({ title, scope }) => `- **${title}**, ${WHOSE[scope]}`).join('\n')}`,
  ].join('\n\n')
  return {
    id: AGREEMENTS,
    title: 'Working agreements',
    section: 'now',
    revision: sha256(content),
    editable: false,
    updatedAt: created_at,
    editedBy: null,
    type: 'working_agreements',
    content,
  }
}
