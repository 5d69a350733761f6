// A finding that concerns more than one customer becomes work on the product.
import { randomUUID } from 'node:crypto'
import { startBuildAction } from '@quorvane/operating-contracts'
import type { Services } from '../context.ts'
import type { ConversationRow } from '../conversations/conversation.ts'
import { propose } from '../decisions/propose.ts'
import { Refusal } from '../refusal.ts'
import type { Touch } from '../store/store.ts'
import { saveWork } from '../work/save-work.ts'
import { findWorkRow } from '../work/work-rows.ts'
import type { CaseRow } from './case.ts'
import type { CaseFinding, TriageDigest } from './records.ts'

interface HandedOff {
  row: CaseRow
  /** The investigation. */
  conversation: ConversationRow
  work: { title: string; description: string; acceptanceCriteria: string }
  diagnosis: string | undefined
  earlier: TriageDigest | null
}

type Told = Pick<CaseFinding, 'productWorkItem' | 'productHandoffError' | 'bugBuild'>

export function handOff(
  services: Services,
  touch: Touch,
  { row, conversation, work, ...found }: HandedOff,
): Told {
  const { store } = services
  // A second look at the same case goes on with the item of the first.
  const known = found.earlier?.groups?.find(group => group.productWorkItem)
  const id = known?.productWorkItem?.id
  if (id && findWorkRow(store, row.workspace_id, id))
    return { productWorkItem: known.productWorkItem!, ...(known.bugBuild && { bugBuild: known.bugBuild }) }
  const isBug = found.diagnosis === 'verified_bug'
  const itemId = randomUUID()
  try {
    saveWork(store, touch, {
      workspaceId: row.workspace_id,
      id: itemId,
      fields: {
        ...work,
        kind: isBug ? 'task' : 'opportunity',
        capability: isBug ? 'build' : 'product',
        priority: row.severity === 'high' || row.severity === 'urgent' ? 'high' : 'normal',
        evidence: [{ kind: 'session', label: row.title, ref: conversation.id }],
      },
    })
  } catch (cause) {
    if (cause instanceof Refusal) return { productHandoffError: cause.message }
    throw cause
  }
  const productWorkItem = { id: itemId, title: work.title }
  if (!isBug) return { productWorkItem }
  const place = { workspaceId: row.workspace_id, missionId: null }
  const brief = { ...work, outcome: '', workItemId: itemId, workingDirectory: null }
  propose(services, touch, place, startBuildAction, brief)
  return { productWorkItem, bugBuild: { state: 'proposed', route: '/decisions' } }
}
