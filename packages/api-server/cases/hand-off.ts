// A finding that concerns more than one customer becomes work on the product.
import { randomUUID } from 'node:crypto'
import type { Services } from '../context.ts'
import type { ConversationRow } from '../conversations/conversation.ts'
import { Refusal } from '../refusal.ts'
import type { Touch } from '../store/store.ts'
import { saveWork } from '../work/save-work.ts'
import { documentOf, findWorkRow } from '../work/work-rows.ts'
import { bugBuildsOf, buildBug, PULL_REQUEST } from './bug-build.ts'
import { type CaseRow, nameOfCase } from './case.ts'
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

export function handOff(services: Services, accountId: string, touch: Touch, found: HandedOff): Told {
  const { store } = services
  const { row, conversation, work } = found
  const isBug = found.diagnosis === 'verified_bug'
  // A second look at the same case goes on with the item of the first, and with its Build.
  const known = found.earlier?.groups?.find(group => group.productWorkItem)
  const earlier = known && findWorkRow(store, row.workspace_id, known.productWorkItem!.id)
  if (earlier && (known.bugBuild || !isBug))
    return { productWorkItem: known.productWorkItem!, ...(known.bugBuild && { bugBuild: known.bugBuild }) }
  const allowance = isBug ? bugBuildsOf(store, conversation) : null
  const id = earlier?.id ?? randomUUID()
  try {
    // Words that somebody changed since are theirs.
    if (!earlier || documentOf(earlier).revision === 1)
      saveWork(store, touch, {
        workspaceId: row.workspace_id,
        id,
        fields: {
          ...work,
          ...(allowance && { acceptanceCriteria: `${work.acceptanceCriteria}\n\n${PULL_REQUEST}` }),
          kind: isBug ? 'task' : 'opportunity',
          capability: isBug ? 'build' : 'product',
          priority: row.severity === 'high' || row.severity === 'urgent' ? 'high' : 'normal',
          evidence: [{ kind: 'case', label: nameOfCase(store, row.id), ref: row.id }],
        },
      })
  } catch (cause) {
    if (cause instanceof Refusal) return { productHandoffError: cause.message }
    throw cause
  }
  const item = findWorkRow(store, row.workspace_id, id)!
  return {
    productWorkItem: { id, title: documentOf(item).title },
    ...(isBug && { bugBuild: buildBug(services, accountId, touch, { conversation, item, allowance }) }),
  }
}
