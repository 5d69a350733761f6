// A live page of the library: how agents work for this company, as its records stand.

import { SLUGS } from '../operating-documents/baseline/baseline.ts'
import { chosenPosture } from '../operating-documents/posture.ts'
import type { OperatingScope } from '../operating-documents/records.ts'
import { sha256 } from '../store/canonical-json.ts'
import type { Store } from '../store/store.ts'
import { choicesIn, guidanceOf } from '../turns/given/operating-documents.ts'
import type { WorkspaceRow } from '../workspaces/workspace.ts'
import type { LibraryDocumentWithContent } from './records.ts'

export const AGREEMENTS = 'agreements'

const WHOSE: Record<OperatingScope, string> = {
  workspace: 'Written for this company',
  account: 'Written for all your companies',
  baseline: 'As Quorvane suggests',
}

const NO_CHOICES = 'None yet. [Settings → Agents](/settings/agents) lists what you can choose.'

export function agreements(
  store: Store,
  { id, owner_id, created_at }: WorkspaceRow,
): LibraryDocumentWithContent {
  const company = { accountId: owner_id, workspaceId: id }
  const followed = guidanceOf(store, id, SLUGS).documents
  const documents = Object.entries(WHOSE).flatMap(([scope, heading]) => {
    const titles = followed.filter(one => one.scope === scope).map(({ title }) => `- ${title}`)
    return titles.length ? `## ${heading}\n\n${titles.join('\n')}` : []
  })
  const content = [
    'What agents go by when they work for this company.',
    `## Your choices\n\n${choicesIn(chosenPosture(store, company)) || NO_CHOICES}`,
    ...documents,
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
