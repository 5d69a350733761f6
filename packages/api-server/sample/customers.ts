// Who writes to the company, whom it would like to win, and how it asks for them.
import { randomUUID } from 'node:crypto'
import {
  emptySalesAudience,
  emptySalesLead,
  type SalesActivity,
  type SalesLead,
  type SalesMove,
} from '@quorvane/operating-contracts'
import type { AdDocument } from '../ads/ad.ts'
import { findTalk } from '../sales/sales-talk.ts'
import { findWorkspace } from '../workspaces/workspace.ts'
import { sampleCases } from './cases.ts'
import { calls } from './sample-agent.ts'
import { DAY, says, type WorkspaceScene } from './scene.ts'

/**
 * The order matters: `firstMessage` looks up a lead that `leads` has saved, and both `leads` and
 * `ads` need a growth mission that is already on the board. Each step leaves the shared clock
 * where it last set it.
 */
export async function sampleCustomers(scene: WorkspaceScene) {
  await leads(scene)
  await firstMessage(scene)
  ads(scene, await growthMission(scene))
  // Amounts are in cents, so 60_000 is 600 euros.
  const input = { amountCents: 60_000, currency: 'EUR', expectedRevision: 0 }
  await scene.founder.setAdCeiling({ workspaceSlug: scene.workspaceSlug, input })
  await sampleCases(scene)
}

async function growthMission({ founder, workspaceSlug }: WorkspaceScene) {
  const board = await founder.listMissionBoard({ workspaceSlug })
  return board.find(row => row.surface === 'growth')!.id
}

/**
 * Moves the scene's shared clock and returns the new time as ISO text. The move outlasts the call:
 * whatever reads the clock next sees this time too, until someone sets it again.
 */
const at = (scene: WorkspaceScene, minutes: number) => {
  scene.clock.minutesAgo(minutes)
  return scene.clock.now().toISOString()
}

/**
 * Saves the audience first, because each lead carries its id, then plays every lead's history step
 * by step. A lead found `ago` days back takes its first step one day later, so it may have no more
 * steps than `ago`, and `ago` should stay below the audience's 20 days.
 */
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
  // Comes before the loop so that the pipeline knows the fields `region` and `berths` before leads
  // are saved with them.
  await goalOfSales(scene)
  // The leads are not listed by age, so the clock jumps back and forth between them, from 4 days
  // ago to 14 for instance.
  for (const [title, contactName, ago, steps, fields] of LEADS) {
    const found = at(scene, ago * DAY)
    // NFD splits a letter such as ö into o and a combining mark, and the mark is then dropped:
    // "Smögens Gästhamn" becomes "smogens-gasthamn". Without that split the last replacement would
    // turn each accented letter into a hyphen.
    const slug = title
      .normalize('NFD')
      .toLowerCase()
      .replace(/\p{M}/gu, '')
      .replace(/[^a-z]+/g, '-')
    // `fields` is spread last so that a lead can override the defaults, as Öckerö does with an
    // empty email and Marstrand with a higher value. `id` and `document` are reassigned after
    // every step below.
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
    for (const [step, event] of steps.entries()) {
      // For Smögen, found 18 days ago, the six steps fall on days 17 down to 12.
      const when = at(scene, (ago - step - 1) * DAY)
      // The revision comes from the document that the previous call returned. That is why each
      // branch must store its answer before the next step runs.
      const known = { workspaceSlug, recordId: id, expectedRevision: document.revision }
      // Moves have a `type` and activities have a `kind`, so this one test tells the two halves of
      // `Step` apart.
      if ('type' in event) {
        ;({ id, document } = await founder.moveSalesLead({ ...known, event }))
        continue
      }
      // An activity is added by saving the whole lead again, so the earlier activities are copied
      // in front of the new one. Its id and time are given only here.
      const lead = document as SalesLead
      const activities = [...lead.activities, { ...event, id: randomUUID(), at: when }]
      ;({ id, document } = await founder.saveSalesRecord({ ...known, document: { ...lead, activities } }))
    }
  }
}

/** The sales agent looked into a lead and wrote to it. */
async function firstMessage(scene: WorkspaceScene) {
  const { founder, agent, services, workspaceSlug } = scene
  at(scene, DAY)
  const { leads } = await founder.listSalesRecords({ workspaceSlug })
  // The title must match an entry in `LEADS` letter for letter, or this throws.
  const recordId = leads.find(lead => lead.title === 'Käringön Hamn')!.id
  await founder.sendSalesMessage({
    workspaceSlug,
    recordId,
    message: 'Find out what happened to their bookings, and write the first message.',
  })
  // Looked up after the message is sent, since a talk for this record has to exist by then.
  const talk = findTalk(services.store, recordId)!.id
  await agent.reports(
    talk,
    calls('save_lead', {
      recordId,
      evidence: [
        {
          url: 'https://oar.example/storm',
          label: 'The island paper on the storm',
          excerpt: 'The harbour office stood under water, and with it the book with this summer’s bookings.',
        },
      ],
      draft: {
        subject: 'After the storm',
        text: 'Hi Olle! I read in the island paper that the booking book went overboard. Ours lives on a phone. May I show you how the harbour would look in it?',
      },
    }),
    says(
      'The draft stands on the lead. The paper says that **the book with this summer’s bookings was lost**, so I begin with that and ask for one thing: to show him his harbour on a phone.\n\nI could not find out how many bookings they had.',
    ),
  )
  // Ends the agent's turn once its lead update and closing words are reported.
  await agent.ends(talk)
}

/**
 * Changes the existing pipeline document instead of writing a new one, so whatever isn't named
 * here is kept. Lost reasons are appended to those already there, while `fields` and `goal` are
 * replaced whole. The field ids are the keys that `place` writes into each lead.
 */
async function goalOfSales({ founder, workspaceSlug }: WorkspaceScene) {
  const { pipeline } = await founder.listSalesRecords({ workspaceSlug })
  await founder.saveSalesRecord({
    workspaceSlug,
    recordId: pipeline.id,
    expectedRevision: pipeline.document.revision,
    document: {
      ...pipeline.document,
      lostReasons: [...pipeline.document.lostReasons, { id: 'next-season', name: 'Next season' }],
      fields: [
        { id: 'region', name: 'Region', type: 'text' },
        { id: 'berths', name: 'Berths', type: 'number' },
      ],
      goal: { label: 'Berths that can be booked', target: 500 },
    },
  })
}

const qualify: SalesMove = { type: 'qualify' }
const into = (stageId: string): SalesMove => ({ type: 'move', stageId })
/**
 * `as const` keeps `kind` a literal type; as a plain string it would not fit `Step`.
 */
const sent = (subject: string, text: string) => ({ kind: 'sent' as const, subject, text })
const reply = (text: string) => ({ kind: 'reply' as const, subject: 'Re: Bookings in July', text })
const asked = sent(
  'Bookings in July',
  'Hi! I saw that guests call you for a berth. Would it help if they could see the free ones and book themselves? I can show you on a map of your own harbour, ten minutes.',
)
const again = sent(
  'Your harbour on a map',
  'I drew your berths from the aerial picture. Shall I send the link?',
)

/**
 * What can happen to a lead: a move in the pipeline, or an activity still without its id and time,
 * which `leads` adds when it plays the step.
 */
type Step = SalesMove | Pick<SalesActivity, 'kind' | 'subject' | 'text'>
const place = (region: string, berths: number) => ({ fields: { region, berths } })

/**
 * Each entry holds title, contact, age in days, steps in order, and the fields that differ from
 * the defaults. The step count must not exceed the age, or the last steps would land in the
 * future. `firstMessage` depends on the title "Käringön Hamn".
 */
const LEADS: [string, string, ago: number, Step[], Partial<SalesLead>][] = [
  [
    'Smögens Gästhamn',
    'Karin Lund',
    18,
    [
      qualify,
      asked,
      into('contacted'),
      reply('Yes please, July is chaos here. When can we start?'),
      into('replied'),
      into('won'),
    ],
    { fit: 92, outcome: 120, ...place('Bohuslän', 120) },
  ],
  [
    'Fjällbacka Hamn',
    'Per Åkesson',
    15,
    [
      qualify,
      asked,
      into('contacted'),
      again,
      reply('Looks good. Does it work on a phone? The office is a boat most of the day.'),
      into('replied'),
    ],
    {
      fit: 88,
      notes: 'Wants to see the harbour map on a phone first.',
      nextStep: 'Show the map on Thursday',
      ...place('Bohuslän', 90),
    },
  ],
  [
    'Marstrand Gästhamn',
    'Eva Holm',
    12,
    [qualify, asked, into('contacted')],
    {
      fit: 81,
      valueCents: 94_800,
      notes: 'Turned guests away on 14 days last July.',
      ...place('Bohuslän', 180),
    },
  ],
  [
    'Käringön Hamn',
    'Olle Berg',
    9,
    [qualify],
    {
      fit: 74,
      notes: 'Lost their booking book in the storm.',
      ...place('Bohuslän', 60),
    },
  ],
  [
    'Grebbestads Marina',
    'Sara Ek',
    5,
    [],
    {
      fit: 69,
      notes: 'Asks in a forum how others take bookings.',
      source: { label: 'Harbour forum', url: 'https://forum.example/bookings' },
      ...place('Bohuslän', 75),
    },
  ],
  [
    'Öckerö Båthamn',
    'Nils Dahl',
    4,
    [],
    { fit: 58, email: '', notes: 'Takes bookings by phone on weekdays only.', ...place('Göteborg', 40) },
  ],
  [
    'Lysekil Marina',
    'Anna Vik',
    14,
    [qualify, asked, into('contacted'), again, { type: 'no_response' }],
    { fit: 63, ...place('Bohuslän', 110) },
  ],
  [
    'Kungshamn Södra',
    'Jan Roos',
    11,
    [{ type: 'disqualify' }],
    { fit: 22, notes: 'Belongs to a chain.', ...place('Bohuslän', 200) },
  ],
]

/** No network is connected to the sample, so its ads are written as a network would have confirmed them. */
function ads(scene: WorkspaceScene, missionId: string) {
  const { services, accountId, workspaceSlug } = scene
  const { store } = services
  // The rows below go straight into the store, which needs the workspace's id and not its slug.
  const workspace = findWorkspace(store, accountId, workspaceSlug)
  // Taken once, before `dayOf` moves the clock, so both ads share the same creation time.
  const made = at(scene, 20 * DAY)
  // Keeps the first ten characters of the ISO time, which is the date in UTC. It also moves the
  // shared clock, so after `ads` the clock stands one day back.
  const dayOf = (ago: number) => at(scene, ago * DAY).slice(0, 10)
  const save = (
    status: string,
    days: { from: number; to: number },
    results: number,
    document: Pick<AdDocument, 'name' | 'platform' | 'dailyBudgetCents'>,
  ) => {
    const id = randomUUID()
    const common = { workspace_id: workspace.id }
    // Counts from the real time, because the scene's clock stands in the past here. For the first
    // ad it is 20 days back, and twelve days after that would already be over. `DAY` is in
    // minutes, hence the factor 60_000.
    const endsAt = new Date(Date.now() + 12 * DAY * 60_000).toISOString()
    const whole: AdDocument = { ...document, currency: 'EUR', endsAt, lastError: null }
    store.insert('ads', {
      ...common,
      id,
      mission_id: missionId,
      provider_ad_id: `sample-${id}`,
      status,
      document: JSON.stringify(whole),
      created_at: made,
      updated_at: made,
    })
    // Networks never spend a budget to the cent.
    const count = days.from - days.to + 1
    // Each day spends 0 to 309 cents less than the budget, never more: day 18 of the paused ad
    // takes off 2466 % 310 = 296 and spends 1204 of 1500. Results are split evenly, with the
    // remainder going to the latest days. For 21 results over 8 days that is 2 each and one more
    // on days 15 to 11, so the sum is exact.
    for (let ago = days.from; ago >= days.to; ago--)
      store.insert('ad_spend', {
        ...common,
        ad_id: id,
        day: dayOf(ago),
        cents: document.dailyBudgetCents - ((ago * 137) % 310),
        results: Math.floor(results / count) + Number(ago - days.to < results % count),
      })
  }
  // Both ads and their daily spend go in through one write. The paused ad stops 11 days ago; the
  // active one runs up to yesterday and has no row for today.
  store.write(() => {
    save('paused', { from: 18, to: 11 }, 21, {
      name: 'A quiet office in July',
      platform: 'linkedin',
      dailyBudgetCents: 1500,
    })
    save('active', { from: 6, to: 1 }, 34, {
      name: 'The map that fills berths',
      platform: 'facebook',
      dailyBudgetCents: 1200,
    })
  })
}
