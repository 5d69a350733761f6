// Who writes to the company, whom it would like to win, and how it asks for them.
import { randomUUID } from 'node:crypto'
import {
  emptySalesAudience,
  emptySalesLead,
  type SalesLead,
  type SalesMove,
} from '@quorvane/operating-contracts'
import type { AdDocument } from '../ads/initiative-ads.ts'
import { findWorkspace } from '../workspaces/workspace.ts'
import { sampleCases } from './cases.ts'
import { DAY, HOUR, type WorkspaceScene } from './scene.ts'

export async function sampleCustomers(scene: WorkspaceScene) {
  await leads(scene)
  ads(scene, await growthMission(scene))
  await sampleCases(scene)
}

async function growthMission({ founder, workspaceSlug }: WorkspaceScene) {
  const board = await founder.listMissionBoard({ workspaceSlug })
  return board.find(row => row.surface === 'growth')!.id
}

const at = (scene: WorkspaceScene, minutes: number) => {
  scene.clock.minutesAgo(minutes)
  return scene.clock.now().toISOString()
}

async function leads(scene: WorkspaceScene) {
  const { founder, clock, workspaceSlug } = scene
  clock.minutesAgo(20 * DAY)
  const missionId = await growthMission(scene)
  const { id: audienceId } = await founder.saveSalesRecord({
    workspaceSlug,
    document: {
      ...emptySalesAudience(),
      title: 'Marinas on the Swedish coast',
      missionId,
      category: 'Marinas',
      subcategory: 'Sweden',
      brief:
        'Guest harbours between Strömstad and Kalmar with 20 to 200 berths that still take bookings by phone. Leave out harbours run by a chain.',
      offer: 'The first season for half the price, and we enter the berths for them.',
    },
  })
  for (const [title, contactName, ago, moves, fields] of LEADS) {
    const found = at(scene, ago * DAY)
    const slug = title.toLowerCase().replace(/[^a-z]+/g, '-')
    let { id, document } = await founder.saveSalesRecord({
      workspaceSlug,
      document: {
        ...emptySalesLead(found),
        title,
        company: title,
        contactName,
        audienceId,
        missionId,
        role: 'Harbour master',
        email: `hamn@${slug}.example`,
        website: `https://${slug}.example`,
        currency: 'EUR',
        valueCents: 58_800,
        source: { label: 'Guest harbour guide', url: 'https://guide.example/sweden' },
        ...fields,
      },
    })
    for (const [step, event] of moves.entries()) {
      clock.minutesAgo((ago - step - 1) * DAY)
      ;({ id, document } = await founder.moveSalesLead({
        workspaceSlug,
        recordId: id,
        expectedRevision: document.revision,
        event,
      }))
    }
  }
}

const qualify: SalesMove = { type: 'qualify' }
const into = (stageId: string): SalesMove => ({ type: 'move', stageId })

const LEADS: [string, string, ago: number, SalesMove[], Partial<SalesLead>][] = [
  [
    'Smögens Gästhamn',
    'Karin Lund',
    18,
    [qualify, into('contacted'), into('replied'), into('won')],
    { fit: 92 },
  ],
  [
    'Fjällbacka Hamn',
    'Per Åkesson',
    15,
    [qualify, into('contacted'), into('replied')],
    {
      fit: 88,
      notes: 'Wants to see the harbour map on a phone first.',
      nextStep: 'Show the map on Thursday',
    },
  ],
  ['Marstrand Gästhamn', 'Eva Holm', 12, [qualify, into('contacted')], { fit: 81, valueCents: 94_800 }],
  ['Käringön Hamn', 'Olle Berg', 9, [qualify], { fit: 74, notes: 'Lost their booking book in the storm.' }],
  ['Grebbestads Marina', 'Sara Ek', 5, [], { fit: 69, notes: 'Asks in a forum how others take bookings.' }],
  ['Öckerö Båthamn', 'Nils Dahl', 4, [], { fit: 58, notes: 'Takes bookings by phone on weekdays only.' }],
  ['Lysekil Marina', 'Anna Vik', 14, [qualify, into('contacted'), { type: 'no_response' }], { fit: 63 }],
  ['Kungshamn Södra', 'Jan Roos', 11, [{ type: 'disqualify' }], { fit: 22, notes: 'Belongs to a chain.' }],
]

/** No network is connected to the sample, so its ads are written as a network would have confirmed them. */
function ads(scene: WorkspaceScene, missionId: string) {
  const { services, accountId, workspaceSlug } = scene
  const workspace = findWorkspace(services.store, accountId, workspaceSlug)
  const made = at(scene, 6 * HOUR)
  const save = (
    status: string,
    document: Pick<AdDocument, 'name' | 'platform' | 'dailyBudgetCents' | 'spendCents'>,
  ) =>
    services.store.insert('ads', {
      id: randomUUID(),
      workspace_id: workspace.id,
      mission_id: missionId,
      status,
      document: JSON.stringify({
        ...document,
        currency: 'EUR',
        endsAt: null,
        lastError: null,
      } satisfies AdDocument),
      created_at: made,
      updated_at: made,
    })
  services.store.write(() => {
    save('paused', {
      name: 'A quiet office in July',
      platform: 'linkedin',
      dailyBudgetCents: 1500,
      spendCents: 10_420,
    })
    save('active', {
      name: 'The map that fills berths',
      platform: 'facebook',
      dailyBudgetCents: 1200,
      spendCents: 6180,
    })
  })
}
