import { emptySalesAudience, type SalesAudience, salesAudience } from '@quorvane/operating-contracts'
import { z } from 'zod'
import { agentTool, type ToolUse } from '../host-tools/agent-tool.ts'
import { rememberLeft, requireKnown } from '../host-tools/known-version.ts'
import { Refusal } from '../refusal.ts'
import { idOf } from '../store/record-id.ts'
import { sourcesOf } from '../turns/receipt.ts'
import { evidence, given, putOnRecord, seen, text } from './put-on-record.ts'
import { salesRef } from './sales-context.ts'

export const saveAudienceTool = agentTool({
  name: 'save_audience',
  description:
    'Put an audience on record, whom the company looks for and what it offers them, or change one by its recordId; fields that you leave out stay as they are.',
  input: z.object({
    recordId: idOf('sales_records').optional(),
    revision: z
      .int()
      .optional()
      .describe('Of the audience as you read it, where that was not in your situation.'),
    title: text.max(200).optional().describe('Who it is; needed for a new audience.'),
    brief: text.optional().describe('Who qualifies, what signals to look for, who to leave out, where.'),
    offer: text.max(4000).optional().describe('The concrete outcome that can credibly be offered.'),
    category: text.max(100).optional(),
    subcategory: text.max(100).optional().describe('Only with a category.'),
    notes: text.optional(),
    evidence: evidence.optional(),
  }),
  run(use, { recordId, revision, evidence, ...fields }) {
    const { store } = use.services
    const { id, document } = putOnRecord<SalesAudience>(use, 'audience', salesAudience, recordId, known => {
      if (known) requireRead(use, recordId!, known, fields, revision)
      const audience = { ...(known ?? emptySalesAudience()), ...given(fields) }
      if (audience.subcategory && !audience.category)
        throw new Refusal('BAD_REQUEST', 'Give the subcategory a category.')
      return { ...audience, evidence: [...audience.evidence, ...seen(evidence, store.now().toISOString())] }
    })
    rememberLeft(store, use.conversation, { id, versionId: String(document.revision) })
    return { recordId: id }
  },
})

/** The founder may change whom to look for while the agent looks: scouts would go on without what they wrote. */
function requireRead(
  { services: { store }, conversation, run }: ToolUse,
  id: string,
  known: SalesAudience,
  fields: Partial<SalesAudience>,
  revision: number | undefined,
) {
  const isOver = Object.entries(given(fields)).some(
    ([field, value]) => known[field] && known[field] !== value,
  )
  if (!isOver || sourcesOf(run).some(({ ref }) => ref === salesRef(id, known))) return
  const { activities: _, evidence: __, ...words } = known
  requireKnown(
    store,
    conversation,
    { id, versionId: String(known.revision) },
    revision?.toString(),
    () =>
      `“${known.title}” holds words that you don’t start from. Bring your change into what it says now, and save that with the revision ${known.revision}: ${JSON.stringify(words)}`,
  )
}
