/*
 * Sets up observations on the sample's initiatives and metrics, and plays the checks made on them.
 * Each scene builds its measures, saves an observation with them, and passes the same measures to
 * `check`, which starts a run and reports findings in its conversation. The missions are found by
 * title and the metric ids are handed in, so initiatives and metrics have to exist first. The
 * findings are written by hand to match the formulas in metrics.ts and don't follow when those
 * change.
 */
import {
  type Measure,
  newMeasure,
  newObservation,
  type ObservationSettings,
} from '@quorvane/operating-contracts'
import type { MetricIds } from './metrics.ts'
import { calls } from './sample-agent.ts'
import { DAY, HOUR, type WorkspaceScene } from './scene.ts'

/** One that needs a look, one that goes well, one whose check failed, one planned and one ended. */
export async function sampleObservations(scene: WorkspaceScene, metrics: MetricIds) {
  const board = await scene.founder.listMissionBoard({ workspaceSlug: scene.workspaceSlug })
  // A title that isn't on the board makes this throw, so renaming an initiative in initiatives.ts
  // breaks it here.
  const missionId = (title: string) => board.find(row => row.title === title)!.id
  await renewals(scene, missionId('Renewals without a phone call'))
  await marinas(scene, metrics)
  await givingUp(scene, missionId('Why bookings stop halfway'))
  await paidEarly(scene, metrics, missionId('Pay before arrival'))
}

/**
 * The caller's fields come last and can override the version.
 */
const measure = (label: string, fields: Partial<Measure>) =>
  newMeasure(label, { definitionVersion: '1', ...fields })

const target = (comparator: 'at_least' | 'at_most', value: number): Measure['criterion'] => ({
  kind: 'threshold',
  of: 'value',
  comparator,
  value,
})

/**
 * Active and checked every seven days unless `fields` says otherwise, since these are spread over
 * the defaults.
 */
const observation = (
  name: string,
  guidance: string,
  measures: Measure[],
  fields: Partial<ObservationSettings> = {},
) =>
  newObservation(
    { name, guidance, engine: 'claude', model: 'claude-opus-5-5', timezone: 'Europe/Copenhagen' },
    {
      status: 'active',
      checkTime: '08:30',
      cadence: { everyDays: 7, mode: 'adaptive' },
      measures,
      ...fields,
    },
  )

/**
 * The findings carry no measure id: the first belongs to the first measure, the second to the
 * second, and so on.
 */
interface Finding {
  overall: string
  headline: string
  summary: string
  nextAction?: string
  attentionReason?: string
  findings: { state: string; takeaway: string; explanation?: string }[]
}

/**
 * Plays one check from start to end. A null finding stands for a check that broke off before it
 * could report.
 */
async function check(
  { founder, agent, workspaceSlug }: WorkspaceScene,
  id: string,
  measures: Measure[],
  finding: Finding | null,
) {
  await founder.checkObservation({ workspaceSlug, id })
  // The run is read back from the observation because its id is needed to find the conversation
  // the agent reports into. This has to come after checkObservation, as `currentRun!` counts on a
  // run being there.
  const { currentRun } = await founder.getObservation({ workspaceSlug, id })
  const { conversationId: room } = await founder.getAutomationConversation({
    workspaceSlug,
    runId: currentRun!.id,
  })
  if (!finding)
    return agent.ends(room, 'Claude Code was signed out. Sign in again on your Mac, then check again.')
  // Pairs findings with measures by position, so there may not be more findings than measures. The
  // takeaway also serves as the explanation unless the finding brings its own, which wins because
  // it is spread later.
  const findings = finding.findings.map((found, at) => ({
    explanation: found.takeaway,
    ...found,
    measureId: measures[at]!.id,
  }))
  // The list with measure ids replaces the plain one from `finding`.
  await agent.reports(room, calls('report_check', { ...finding, findings }))
  await agent.ends(room)
}

async function renewals(scene: WorkspaceScene, missionId: string) {
  const { founder, clock, workspaceSlug } = scene
  clock.minutesAgo(28 * DAY)
  const measures = [measure('Renewed from the e-mail alone', { purpose: 'Each of these is a call less.' })]
  const { id } = await founder.saveObservation({
    workspaceSlug,
    config: observation(
      'Do marinas renew by themselves?',
      'Count how many marinas renew from the e-mail, without a call.',
      measures,
      { missionId },
    ),
  })
  // DAY is in minutes, so this is an hour before the founder resolves the initiative itself, at
  // twelve days ago.
  clock.minutesAgo(12 * DAY + 60)
  // Revision 1 is what the single save above leaves. Another save in between would need a higher
  // number here.
  await founder.setObservationStatus({
    workspaceSlug,
    id,
    expectedRevision: 1,
    status: 'ended',
    closingNote: '41 of 61 renewed by themselves. Counted by hand from the contracts; good enough.',
  })
}

async function marinas(scene: WorkspaceScene, metrics: MetricIds) {
  const { founder, clock, workspaceSlug } = scene
  clock.minutesAgo(22 * DAY)
  // Paying marinas come first and revenue second; the takeaways below rely on that order. Only the
  // first has a target, so revenue merely supports the picture.
  const measures = [
    measure('Paying marinas', { metricId: metrics.marinas, criterion: target('at_least', 60) }),
    measure('Monthly revenue', { metricId: metrics.revenue, role: 'supporting' }),
  ]
  const { id } = await founder.saveObservation({
    workspaceSlug,
    config: observation(
      'Do marinas stay?',
      'Watch whether we lose marinas over the winter, and say why when we do.',
      measures,
      { successCriteria: 'No more than two marinas leave before April.' },
    ),
  })
  // The headlines follow the weekly readings. Thirteen days ago the latest was that of day 15 with
  // 60 marinas, after 59 on day 22; six days ago it was that of day 8 with 61. `as const` keeps
  // the entries as tuples, so each takeaway can be picked by its position.
  for (const [ago, headline, takeaways] of [
    [
      13,
      'One marina more than last week',
      ['60 marinas, one more than the week before', 'Up by one contract'],
    ],
    [6, 'All 61 marinas are still here', ['61 marinas: nobody left, one joined', 'Up by one contract']],
  ] as const) {
    clock.minutesAgo(ago * DAY - HOUR)
    await check(scene, id, measures, {
      overall: 'on_track',
      headline,
      summary: `${headline}. No cancellation is on record, and nobody asked support how to leave.`,
      findings: [
        { state: 'on_track', takeaway: takeaways[0] },
        { state: 'improving', takeaway: takeaways[1] },
      ],
    })
  }
}

async function givingUp(scene: WorkspaceScene, missionId: string) {
  const { founder, clock, workspaceSlug } = scene
  // Saved three hours ago and checked an hour later, with null as the finding: this is the
  // observation whose only check fails.
  clock.minutesAgo(3 * HOUR)
  const measures = [
    measure('Bookings given up at the beam', {
      purpose: 'Two thirds of those who leave do so here.',
      criterion: target('at_most', 20),
    }),
  ]
  const { id } = await founder.saveObservation({
    workspaceSlug,
    config: observation(
      'Where do boaters give up?',
      'Find out at which question of a booking boaters leave, and whether that changes.',
      measures,
      { missionId },
    ),
  })
  clock.minutesAgo(2 * HOUR)
  await check(scene, id, measures, null)
}

async function paidEarly(scene: WorkspaceScene, metrics: MetricIds, missionId: string) {
  const { founder, clock, workspaceSlug } = scene
  // A day after the release in metrics.ts, so the observation covers nearly the whole time since
  // then.
  clock.minutesAgo(17 * DAY)
  // The order decides which finding belongs to which measure in both checks below: early payment,
  // bookings, refunds.
  const measures = [
    measure('Paid before arrival', {
      metricId: metrics.paidEarly,
      purpose: 'What the initiative is for: no money talk at the pier.',
      criterion: target('at_least', 60),
      maturityNote: 'Boaters book about a week ahead, so the first week shows little.',
    }),
    measure('Bookings', {
      metricId: metrics.bookings,
      role: 'supporting',
      purpose: 'Having to pay must not keep people from booking.',
    }),
    measure('Refunded payments', {
      metricId: metrics.refunds,
      role: 'guardrail',
      criterion: target('at_most', 3),
      purpose: 'Each refund is work for a harbour master.',
    }),
  ]
  // The date to decide by counts from the scene's clock: 31 days after a start 17 days ago lies 14
  // days ahead of today. The slice keeps only the date, in UTC.
  const { id } = await founder.saveObservation({
    workspaceSlug,
    config: observation(
      'Do boaters pay before they arrive?',
      'Since the release boaters can pay by card when they book. Do they, and does it cost us bookings or trust?',
      measures,
      {
        missionId,
        successCriteria: '60% pay before they arrive, with as many bookings as before and few refunds.',
        decideBy: new Date(clock.now().getTime() + 31 * DAY * 60_000).toISOString().slice(0, 10),
      },
    ),
  })
  // For days 17 to 11 the formula gives shares from 22.4% to 36.8%, about 30% on average, hence
  // "almost a third". Refunds come to 1 in 84 payments, well under the limit.
  clock.minutesAgo(10 * DAY)
  await check(scene, id, measures, {
    overall: 'too_early',
    headline: 'Almost a third already pays ahead',
    summary:
      'Almost **a third** of the bookings were paid ahead in the first full week. Most of them were made before the release, so this says little yet.',
    findings: [
      { state: 'too_early', takeaway: 'Almost a third, most booked before the release' },
      { state: 'on_track', takeaway: 'As many bookings as before' },
      { state: 'on_track', takeaway: 'Hardly any refunds' },
    ],
  })
  // Days 7 to 1 run from 46.4% to 60.8%, on average 53.6%, against 36.8% in the week before: "over
  // half" after "a good third". Refunds are now 7 in 154 payments, about 4.5%, which crosses the
  // limit of 3 and gives the check its reason for attention.
  clock.minutesAgo(5 * HOUR)
  await check(scene, id, measures, {
    overall: 'needs_attention',
    headline: 'Most pay ahead now, but refunds are above the limit',
    attentionReason:
      'Refunds are above 3% for the first time. All of them come from bookings that were changed later.',
    nextAction: 'Let boaters change the dates of a paid booking, before the next 20 marinas follow.',
    summary:
      'More than half of the boaters pay before they arrive, and bookings hold.\n\nRefunds have gone over the limit. The payout list shows the same pattern each time: a boater moves the stay by a day, the old booking is cancelled and paid back, and a new one is made. Nobody asked for money back because of the payment itself.',
    findings: [
      { state: 'improving', takeaway: 'Over half pay ahead; a week before it was a good third' },
      { state: 'on_track', takeaway: 'No fewer bookings than before the release' },
      {
        state: 'worsening',
        takeaway: 'Above the limit of 3%, all from changed dates',
        explanation:
          'The number is small, but each one has the same cause, so it will grow with the next marinas.',
      },
    ],
  })
}
