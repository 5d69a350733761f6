/*
 * Plays founder and agent through a series of initiatives, so that a workspace has work at very
 * different stages. A typical scene sets the clock back, starts a mission, feeds the agent's tool
 * calls and words into its session, and then ends the turn or leaves it open on purpose. The
 * session id ties these steps together, and some results, such as an artifact or job id, are
 * needed by a later step. The scenes share one clock and therefore run one after another. Some
 * titles given here are looked up by observations.ts, so they have to stay the same in both.
 */
import { openConversation } from '../conversations/open-conversation.ts'
import { findWorkspace } from '../workspaces/workspace.ts'
import { agreeOnPlan } from './agree-on-plan.ts'
import { calls } from './sample-agent.ts'
import { DAY, HOUR, noted, says, used, type WorkspaceScene } from './scene.ts'

/** One initiative for each stage, from a question that waits to a resolved and an abandoned one. */
export async function sampleInitiatives(scene: WorkspaceScene) {
  // Each scene sets the shared clock for itself, counting from now and not from the scene before,
  // so they needn't run in order of age. They must not run at the same time, though, or one would
  // date the steps of another.
  await resolved(scene)
  await abandoned(scene)
  await releasing(scene)
  await verifying(scene)
  await designing(scene)
  await reopened(scene)
  await stoppedWithLongTexts(scene)
  await asking(scene)
  await failed(scene)
  await discussion(scene)
}

async function resolved({ founder, agent, clock, workspaceSlug }: WorkspaceScene) {
  // DAY and HOUR are in minutes: metrics.ts multiplies DAY by 60,000 to get milliseconds.
  clock.minutesAgo(30 * DAY)
  const { sessionId } = await founder.startMission({
    workspaceSlug,
    objective: 'Marinas should renew for the next season without a phone call from me.',
  })
  // The title matters beyond this scene: sampleObservations finds the mission by 'Renewals without
  // a phone call' and hangs an observation on it.
  await agent.reports(
    sessionId,
    calls('update_initiative', {
      title: 'Renewals without a phone call',
      summary: 'One e-mail with one button, in October.',
    }),
    says('I suggest a single renewal e-mail with last season’s numbers and one button. Shall I write it?'),
  )
  await agent.ends(sessionId)
  // Moves forward to twelve days ago, so the verdict comes 18 days after the start. The
  // observation on renewals is closed an hour before this.
  clock.minutesAgo(12 * DAY)
  await founder.resolveMission({
    sessionId,
    verdict: 'met',
    summary: '41 of 61 marinas renewed from the e-mail alone; last year it was 9.',
  })
}

async function abandoned({ founder, agent, clock, workspaceSlug }: WorkspaceScene) {
  clock.minutesAgo(26 * DAY)
  const { sessionId } = await founder.startMission({
    workspaceSlug,
    objective: 'Offer a printed harbour map that marinas can hang up at the office',
    engine: 'codex',
  })
  await agent.reports(
    sessionId,
    says('A print run below 100 costs about 14 € each. Marinas were ready to pay 5 €.'),
  )
  await agent.ends(sessionId)
  // Given up without a verdict: closeMission takes only the reason in words, while resolveMission
  // also says whether the goal was met.
  await founder.closeMission({ sessionId, outcome: 'Too dear for what it brings.' })
}

async function releasing({ founder, agent, clock, workspaceSlug }: WorkspaceScene) {
  // The same 18 days as RELEASED in metrics.ts, from which the share of bookings paid early starts
  // to climb. Move both together, or the figures no longer fit the story.
  clock.minutesAgo(18 * DAY)
  const { sessionId } = await founder.startMission({
    workspaceSlug,
    objective: 'Boaters pay for their berth before they arrive.',
  })
  await agent.reports(
    sessionId,
    calls('update_initiative', {
      title: 'Pay before arrival',
      summary: 'Card payment in the booking, money to the marina.',
    }),
    calls('save_task', { fields: { title: 'Card payment in the booking flow', status: 'done' } }),
    calls('save_task', { fields: { title: 'Daily payout list for harbour masters', status: 'done' } }),
  )
  // The plan is agreed before the stage is set to RollingOut below, so the session tells the steps
  // in the order they would happen: tasks, plan, release.
  await agreeOnPlan({ founder, agent, workspaceSlug }, sessionId, {
    title: 'Plan for payments',
    content: '# Plan\n\nCards first, in the booking itself. Payouts follow every morning, marina by marina.',
    target: 'No boater pays at the harbour office any more.',
    closeCondition: 'All 61 marinas have had their first paid booking.',
  })
  // The 8 live marinas and the next 20 come back in the observation on early payment, whose advice
  // is to act before those 20 follow.
  await agent.reports(
    sessionId,
    calls('update_initiative', { stage: 'RollingOut' }),
    says(
      'Payments are live for **8 of 61** marinas. Tomorrow the next 20 follow if no refund fails tonight.',
    ),
  )
  await agent.ends(sessionId)
}

async function verifying({ founder, agent, clock, workspaceSlug }: WorkspaceScene) {
  clock.minutesAgo(9 * DAY)
  const { sessionId } = await founder.startMission({
    workspaceSlug,
    objective: 'The harbour map should load on a phone with one bar of signal.',
  })
  // Saved in a report of its own because its answer carries the artifact id that the closing
  // review refers to. The answers come back as a list, so the first belongs to the only call made
  // here.
  const [document] = (await agent.reports(
    sessionId,
    calls('save_document', {
      title: 'Load times on slow connections',
      linkKind: 'discussion_note',
      content:
        '| network | before | after |\n|---|---|---|\n| 3G | 14.2 s | 2.9 s |\n| edge of the harbour | 31 s | 5.4 s |\n',
    }),
  )) as [{ artifactId: string }]
  await agent.reports(sessionId, calls('update_initiative', { title: 'A map for one bar of signal' }))
  await agreeOnPlan({ founder, agent, workspaceSlug }, sessionId, {
    title: 'Plan for the map',
    content: '# Plan\n\nSend the outline of the harbour first, then the berths, then the pictures.',
    target: 'The map opens within three seconds on 3G.',
    closeCondition: 'Measured at three marinas with a weak signal.',
  })
  // The figures repeat the table saved above: 14.2 s down to 2.9 s is a factor of about 4.9, hence
  // "five times faster". Two answers are deliberately not met or unclear, so that the review
  // leaves something for the founder to decide.
  await agent.reports(
    sessionId,
    calls('update_initiative', { stage: 'Verifying' }),
    calls('update_initiative', {
      closingReview: {
        artifactId: document.artifactId,
        summary: 'The map opens five times faster on a slow phone. One marina still sees old tiles.',
        answers: [
          { question: 'outcome', status: 'met', evidence: 'Opens in 2.9 s on 3G, was 14.2 s.' },
          { question: 'delivered', status: 'met', evidence: 'Both tasks of the plan are done.' },
          { question: 'released', status: 'not_met', evidence: 'Waits for you to mark it released.' },
          { question: 'measured', status: 'unclear', evidence: 'No observation watches load times yet.' },
        ],
        founderSteps: ['Ask Marina Ærø to reload the map once.'],
      },
    }),
  )
  await agent.ends(sessionId)
}

async function designing({ founder, agent, clock, workspaceSlug }: WorkspaceScene) {
  clock.minutesAgo(5 * DAY)
  const { sessionId } = await founder.startMission({
    workspaceSlug,
    objective:
      'Harbour masters need a storm evening at a glance: who is in, who is still out, where is room.',
  })
  await agent.reports(
    sessionId,
    calls('update_initiative', { title: 'Storm evening board', summary: 'One screen for the office wall.' }),
    says('I asked the design studio for two directions: a list by berth, and the harbour map with colours.'),
  )
  // Has the agent request one design and returns the job id from the answer. That id is what the
  // steps below use to begin, deliver, approve or fail the job, and each call makes a separate
  // job.
  const ask = async (title: string, prompt: string) => {
    const [made] = (await agent.reports(sessionId, calls('request_design', { title, prompt }))) as [
      { jobId: string },
    ]
    return made.jobId
  }
  // Four jobs follow, each left in another state: approved, failed, begun but not delivered, and
  // delivered but waiting for approval.
  const approved = await ask('Storm board as a list', 'A calm list by berth, readable from three metres.')
  await agent.designs(
    approved,
    'storm-list',
    'A dark list with large berth numbers; late boats stand on top.',
  )
  // Approval takes the row from the decision queue and not the bare job id, so the design has to
  // be delivered first and then looked up.
  const job = (await founder.listDecisionQueue({ workspaceSlug })).find(
    row => row.kind === 'design' && row.jobId === approved,
  )
  // The check on the kind also narrows the type. If the row isn't found, the approval is skipped
  // without an error and the closing words about an approved list would be untrue.
  if (job?.kind === 'design') await founder.approveInitiativeDesign(job)
  const failed = await ask('Storm board for phones', 'The same board for a phone in a wet hand.')
  const failure = 'The studio could not render the screen: the font “Harbour Sans” is missing.'
  // The job is begun before its failure is answered, as a runner would do it. The job id serves as
  // the execution id in the answer.
  await agent.begins(failed)
  await founder.answerRunnerWork({ executionId: failed, outcome: { kind: 'failed', message: failure } })
  // Only begun, with no result ever sent, so this one stays in work.
  await agent.begins(
    await ask('Storm board, night colours', 'Red on black, so that nobody loses their night vision.'),
  )
  const review = await ask('Storm board on the map', 'The same board drawn on the harbour map.')
  await agent.designs(
    review,
    'storm-map',
    'Berths coloured by state, with late boats named beside the entrance.',
  )
  // Ends the turn that asked for the designs. The closing words are reported afterwards as a later
  // turn, which needs an end of its own.
  await agent.ends(sessionId)
  await agent.reports(sessionId, says('The list is approved. The map version waits for your eye.'))
  await agent.ends(sessionId)
}

async function reopened({ founder, agent, clock, workspaceSlug }: WorkspaceScene) {
  clock.minutesAgo(16 * DAY)
  const { sessionId } = await founder.startMission({
    workspaceSlug,
    objective: 'No berth is ever promised twice.',
  })
  await agent.reports(
    sessionId,
    calls('update_initiative', { title: 'No double bookings' }),
    says('Fixed and released.'),
  )
  await agent.ends(sessionId)
  await founder.resolveMission({ sessionId, verdict: 'met', summary: 'None in two weeks.' })
  // The verdict belongs to the time 16 days ago; this moves on to 20 hours ago. A new message from
  // the founder to the resolved mission is what takes it up again.
  clock.minutesAgo(20 * HOUR)
  await founder.steerMission({ sessionId, content: 'It happened again yesterday, at Svendborg, berth 14.' })
  // The search result lists two places that call reserveBerth, and the second, the kiosk's walk-in
  // file, is what the agent's conclusion rests on.
  await agent.reports(
    sessionId,
    noted('thinking', 'Two phones, one minute apart'),
    used(
      'claude/Grep',
      'Search for reserveBerth',
      { pattern: 'reserveBerth' },
      'src/booking/reserve.ts:41\nsrc/kiosk/walk-in.ts:17',
    ),
    says('Found it: the **walk-in** button at the kiosk books without the lock. I will propose a fix.'),
  )
  await agent.ends(sessionId)
}

async function stoppedWithLongTexts({ founder, agent, clock, workspaceSlug }: WorkspaceScene) {
  clock.minutesAgo(3 * DAY)
  // The space at the end keeps the repeats apart. At 113 characters, thirty of them make an
  // objective of 3,390, long enough to show how a page copes with it.
  const sentence =
    'Every marina describes its berths differently: by length, by beam, by depth, by the side on which the pier lies. '
  const { sessionId } = await founder.startMission({
    workspaceSlug,
    objective: sentence.repeat(30),
    engine: 'codex',
  })
  // Sixty table rows with lengths from 8 to 16 m and piers from 0 to 6. Row 10, for example,
  // becomes Marina 11 with 8 + 1 = 9 m at pier 3.
  const rows = Array.from(
    { length: 60 },
    (_, row) => `| Marina ${row + 1} | ${8 + (row % 9)} m | pier ${row % 7} |`,
  )
  // A long title and a long text with a table in its middle. The blank lines around the table set
  // it apart from the paragraphs in Markdown, and the rows join directly onto its heading.
  await agent.reports(
    sessionId,
    calls('update_initiative', {
      title:
        'One description of a berth that fits all sixty-one marinas, their piers, buoys, boxes and the two that moor boats by the stern',
    }),
    says(
      `${sentence.repeat(6)}\n\n| marina | longest | where |\n|---|---|---|\n${rows.join('\n')}\n\n${sentence.repeat(12)}`,
    ),
  )
  // The founder adds a thought and then stops the mission while the agent's turn is still open,
  // which is why there is no `agent.ends` here.
  await founder.steerMission({ sessionId, content: 'Also think of catamarans.' })
  await founder.stopMission({ sessionId })
}

async function asking({ founder, agent, clock, workspaceSlug }: WorkspaceScene) {
  clock.minutesAgo(25)
  const { sessionId } = await founder.startMission({
    workspaceSlug,
    objective: 'Find out why boaters stop halfway through a booking.',
  })
  // Finishes with an open question and no end of the turn, so the session keeps waiting for the
  // founder. The prompt id contains the session id, which keeps it apart from prompts in other
  // sessions.
  await agent.reports(
    sessionId,
    calls('update_initiative', { title: 'Why bookings stop halfway' }),
    noted('thinking', 'Most leave at the boat’s measures'),
    says('Two thirds leave where we ask for the boat’s beam. Before I plan, one question.'),
    {
      kind: 'prompt',
      id: `${sessionId}-measures`,
      asks: 'question',
      toolName: 'AskUserQuestion',
      input: {
        questions: [
          {
            question: 'May a boater book without knowing the beam?',
            header: 'Beam',
            multiSelect: false,
            options: [
              { label: 'Yes, guess it from the length', description: 'Right for nine boats out of ten' },
              { label: 'No, the marinas need it', description: 'Help the boater find it instead' },
            ],
          },
        ],
      },
    },
  )
}

async function failed({ founder, agent, clock, workspaceSlug }: WorkspaceScene) {
  clock.minutesAgo(7 * HOUR)
  const { sessionId } = await founder.startMission({
    workspaceSlug,
    objective: 'Win ten marinas on the Swedish coast before April',
    surface: 'growth',
    engine: 'codex',
  })
  // The second argument is the reason the turn broke off. Nothing was reported before it, so the
  // mission shows only its objective and this message.
  await agent.ends(sessionId, 'Codex reached the limit of your plan. It goes on after the reset at 18:00.')
}

async function discussion({ services: { store }, accountId, agent, clock, workspaceSlug }: WorkspaceScene) {
  clock.minutesAgo(4 * DAY)
  const workspace = findWorkspace(store, accountId, workspaceSlug)
  // Opened directly in the store because this is a discussion and not a mission, so it needs the
  // workspace's own id where the other scenes pass the slug. `store.write` returns what its
  // callback returns, here the session id.
  const sessionId = store.write(touch =>
    openConversation(store, touch, {
      workspaceId: workspace.id,
      userId: accountId,
      title: 'Should we raise the price?',
      objective: 'We still take 49 €. Argue with me about 69 €.',
      kind: 'discussion',
    }),
  )
  await agent.reports(
    sessionId,
    calls('save_setup_brief', {
      title: 'Read prices and renewals',
      capability: 'sales',
      brief:
        '# Read prices and renewals\n\nOffer each marina’s price, berths and renewal date as a read-only tool, so that prices can be argued with numbers.\n\n## Done when\nThe tool answers for all 61 marinas within two seconds.',
    }),
    says('For 69 €: nobody left over the last rise. Against: eleven marinas are below 30 berths.'),
  )
  await agent.ends(sessionId)
}
