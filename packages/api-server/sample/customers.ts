// Who writes to the company, whom it would like to win, and how it asks for them.
import { randomUUID } from 'node:crypto'
import {
  emptySalesAudience,
  emptySalesLead,
  type SalesLead,
  type SalesMove,
} from '@quorvane/operating-contracts'
import type { AdDocument } from '../ads/initiative-ads.ts'
import { receiveCase } from '../cases/receive-case.ts'
import { findWorkspace } from '../workspaces/workspace.ts'
import { DAY, HOUR, says, type WorkspaceScene } from './scene.ts'

export async function sampleCustomers(scene: WorkspaceScene) {
  await leads(scene)
  ads(scene, await growthMission(scene))
  await cases(scene)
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

async function cases(scene: WorkspaceScene) {
  const { services, accountId, founder, agent, clock, workspaceSlug } = scene
  const { store } = services
  const workspace = findWorkspace(store, accountId, workspaceSlug)
  const { automations } = await founder.listAutomations({ workspaceSlug })
  const { id: supportId } = automations.find(({ config }) => config.name === 'Support')!
  const enable = (enabled: boolean) => founder.setAutomationEnabled({ workspaceSlug, id: supportId, enabled })
  // What was written weeks ago must not wake the agent now.
  await enable(false)
  for (const { ago, investigation, answer, ...reported } of CASES) {
    const written = at(scene, ago)
    const messages = [{ author: 'customer' as const, content: reported.content, at: written }]
    const caseId = store.write(touch =>
      receiveCase(store, touch, workspace.id, {
        ...reported,
        messages: answer
          ? [...messages, { author: 'support' as const, content: answer, at: at(scene, ago - 40) }]
          : messages,
      }),
    )
    if (!investigation) continue
    await enable(true)
    clock.minutesAgo(ago - 5)
    const { runId } = await founder.runAutomation({ workspaceSlug, id: supportId, caseId })
    const { conversationId } = await founder.getAutomationConversation({ workspaceSlug, runId })
    await agent.reports(conversationId, says(investigation))
    await agent.ends(conversationId)
    await enable(false)
  }
  await enable(true)
}

interface Told {
  ago: number
  title: string
  customerRef: string
  topic: string
  severity: string
  content: string
  investigation?: string
  answer?: string
}

const CASES: Told[] = [
  {
    ago: 6 * DAY,
    title: 'Old map tiles at Marina Ærø',
    customerRef: 'Marina Ærø',
    topic: 'Harbour map',
    severity: 'low',
    content: 'The new pier is still missing on our map. Everyone else seems to have it.',
    answer: 'Please reload the map once while you are online. The pier is there now.',
  },
  {
    ago: 9 * HOUR,
    title: 'Refund for a stay that I only moved',
    customerRef: 'Ida Krogh',
    topic: 'Payments',
    severity: 'normal',
    content:
      'Hello! I moved my stay at Svendborg from Friday to Saturday. Now I paid twice and the refund takes five days? Please help.',
    investigation:
      'Ida was charged twice because moving a stay cancels it and books a new one; the refund of 38 € is on its way and arrives within five days.\n\nThis has happened to four boaters since the release. A change of dates that keeps the payment would end it.\n\n**Draft answer:** “Hi Ida, your new stay is booked, and the 38 € for Friday are on their way back. I’m sorry for the double charge: we are changing this, so that a moved stay keeps its payment.”',
  },
  {
    ago: 2 * HOUR,
    title: 'Two boats on berth 14',
    customerRef: 'Svendborg Havn',
    topic: 'Bookings',
    severity: 'high',
    content:
      'It happened again this morning: two boats with a booking for berth 14. One of them is now at the fuel pier.',
  },
]
