import { emptyWorkDocument, type WorkDocument } from '@quorvane/operating-contracts'
import { DAY, type WorkspaceScene } from './scene.ts'

/** What the founder plans by themselves, beside the tasks of the initiatives. */
export async function sampleProductWork({ founder, clock, workspaceSlug }: WorkspaceScene) {
  const add = async (daysAgo: number, title: string, fields: Partial<WorkDocument> = {}) => {
    clock.minutesAgo(daysAgo * DAY)
    const document = { ...emptyWorkDocument(fields.kind, title), ...fields }
    return (await founder.saveWorkItem({ workspaceSlug, document })).id
  }

  const clubs = await add(21, 'Book berths for a whole sailing club', {
    kind: 'opportunity',
    status: 'in_progress',
    priority: 'urgent',
    horizon: 'now',
    owner: 'Maren',
    description:
      'A club cruise arrives with **eight to twenty boats**. Today somebody books them one by one, and half of them end up at another pier.\n\n- Three clubs asked for it last season.\n- Their cruises are planned in March.',
    outcome: 'One person books and pays for all boats of a cruise.',
    acceptanceCriteria: '- The boats lie side by side where the marina has room\n- One invoice for the club',
  })
  const together = await add(20, 'Find berths that lie side by side', {
    parentId: clubs,
    status: 'done',
    capability: 'build',
    completionSummary: 'The map offers neighbouring berths for up to twenty boats.',
    evidence: [{ kind: 'url', label: 'Test run', ref: 'https://ci.tidewater.example/runs/2118' }],
  })
  await add(19, 'One invoice for the club', {
    parentId: clubs,
    status: 'in_progress',
    capability: 'build',
    priority: 'high',
    dependencyIds: [together],
  })
  await add(19, 'Try it with the three clubs', { parentId: clubs, capability: 'sales', owner: 'Jonas' })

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
  const kronor = await add(11, 'Prices in Swedish kronor', {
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
    dependencyIds: [kronor],
    description: 'Swish pays out in kronor only.',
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
