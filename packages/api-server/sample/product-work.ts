import { emptyWorkDocument, type WorkDocument } from '@quorvane/operating-contracts'
import { DAY, type WorkspaceScene } from './scene.ts'

/** What the founder plans by themselves, beside the tasks of the initiatives. */
export async function sampleProductWork({ founder, clock, workspaceSlug }: WorkspaceScene) {
  const add = async (daysAgo: number, title: string, fields: Partial<WorkDocument> = {}) => {
    clock.minutesAgo(daysAgo * DAY)
    const document = { ...emptyWorkDocument(fields.kind, title), ...fields }
    return (await founder.saveWorkItem({ workspaceSlug, document })).id
  }

  const refunds = await add(21, 'Move a stay without paying twice', {
    kind: 'opportunity',
    status: 'in_progress',
    priority: 'urgent',
    horizon: 'now',
    owner: 'Maren',
    description:
      'Moving a stay cancels it and books a new one. The boater pays twice and waits **five days** for the refund.\n\n- Four boaters wrote to us since the release.\n- Each of them cost about 20 minutes of support.',
    outcome: 'A boater changes the dates and pays at most the difference.',
    acceptanceCriteria:
      '- A cheaper stay is refunded by its difference\n- The marina sees one booking, with its history',
  })
  const keep = await add(20, 'Keep the payment when the dates change', {
    parentId: refunds,
    status: 'done',
    capability: 'build',
    completionSummary: 'A payment now belongs to the stay instead of the night.',
    evidence: [{ kind: 'url', label: 'Test run', ref: 'https://ci.tidewater.example/runs/2118' }],
  })
  const difference = await add(19, 'Charge or refund the difference', {
    parentId: refunds,
    status: 'in_progress',
    capability: 'build',
    priority: 'high',
    dependencyIds: [keep],
  })
  await add(19, 'Answer the four boaters', { parentId: refunds, capability: 'operations', owner: 'Jonas' })

  await add(16, 'Berths by the season', {
    kind: 'opportunity',
    priority: 'high',
    horizon: 'next',
    capability: 'sales',
    description:
      'Eleven marinas rent a third of their berths for the whole summer, and keep those in a book.',
    outcome: 'A marina has all its berths in one place.',
  })
  await add(12, 'Winter storage ashore', { kind: 'opportunity', horizon: 'later', priority: 'low' })
  await add(11, 'Prices in Swedish kronor', {
    status: 'ready',
    priority: 'high',
    horizon: 'now',
    capability: 'build',
    description: 'Nobody on the Swedish coast books in euros.',
  })
  await add(10, 'Swish as a way to pay', {
    status: 'blocked',
    capability: 'build',
    horizon: 'next',
    dependencyIds: [difference],
    description: 'Their contract asks that refunds arrive within a day.',
  })
  await add(8, 'Pictures of every pier for the booking page', {
    status: 'in_review',
    capability: 'design',
    horizon: 'now',
    owner: 'Jonas',
  })
  await add(6, 'Postcard for the boat show in Göteborg', {
    status: 'cancelled',
    capability: 'growth',
    priority: 'low',
  })
  await add(5, 'Opening hours on the harbour page', {
    status: 'done',
    completionSummary: 'They stand below the map, and follow the marina’s own calendar.',
  })
}
