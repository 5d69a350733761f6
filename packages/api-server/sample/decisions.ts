/*
 * Plays one initiative through a full round of decision: the agent drafts documents and tasks and
 * proposes a plan, the founder sends it back with a reason, and the agent changes the work and
 * proposes again. Ids from the agent's first reports are reused in the second round, so the same
 * plan and task are revised and not doubled. The clock only moves forward, from four days ago to
 * five hours ago, and each agent turn is ended before the founder acts.
 */
import { calls, type Entry } from './sample-agent.ts'
import { DAY, HOUR, says, type WorkspaceScene } from './scene.ts'

/** A plan that the founder sent back once, and whose second version waits for a decision. */
export async function sampleDecisions({ founder, agent, clock, workspaceSlug }: WorkspaceScene) {
  clock.minutesAgo(4 * DAY)
  const { sessionId } = await founder.startMission({
    workspaceSlug,
    objective: 'Open the season on 1 April with every marina ready and boaters who know it.',
  })
  // Answers come in the order of the calls, so `slice(1)` drops the one for the initiative and
  // leaves the two documents. A call put in front of them would shift `plan` and `letter`.
  const [plan, letter] = (
    await agent.reports(
      sessionId,
      calls('update_initiative', {
        title: 'Season opening',
        summary: 'A letter to all marinas, a checklist for each, and a season page for boaters.',
      }),
      document('Plan for the season opening', PLAN),
      document('Letter to the marinas', LETTER),
    )
  ).slice(1) as { artifactId: string }[]
  // One answer per entry of `TASKS`, in the same order; `tasks[0]` is the letter, which is changed
  // later.
  const tasks = (await agent.reports(sessionId, ...TASKS.map(fields => calls('save_task', { fields })))) as {
    taskId: string
  }[]
  // Built once and sent twice. It names the documents by id and not by content, so the second time
  // it stands for the rewritten plan.
  const proposal = calls('propose_plan', {
    target: 'All 61 marinas take bookings on 1 April.',
    closeCondition: 'Every marina has had its first paid booking, or has said that it opens later.',
    plan: plan!.artifactId,
    subplans: [{ artifactId: letter!.artifactId, lane: 'sales' }],
  })
  await agent.reports(sessionId, proposal, says('The plan is ready for you.'))
  await agent.ends(sessionId)

  clock.minutesAgo(2 * DAY)
  const queue = await founder.listDecisionQueue({ workspaceSlug })
  const first = queue.find(row => row.kind === 'action' && row.missionId === sessionId)
  // Covers an empty queue and also narrows the type: the condition inside `find` does not tell the
  // compiler that the row is an action.
  if (first?.kind !== 'action') throw new Error('The sample has no plan to send back.')
  await founder.decideAction({
    actionId: first.id,
    decision: 'revise',
    reason: 'Write to the marinas two weeks earlier: many of them are only at the office on Fridays.',
  })
  clock.minutesAgo(20 * HOUR)
  // The task and the plan are changed before the proposal is repeated, so the founder is asked
  // about the new version. Passing `taskId` and `artifactId` makes these updates. `PLAN.replace`
  // returns the text unchanged if its first words are not found, so step 1 of `PLAN` must keep its
  // wording.
  await agent.reports(
    sessionId,
    calls('save_task', {
      taskId: tasks[0]!.taskId,
      fields: { description: 'One letter, sent on Friday 6 March, in Danish, German and Swedish.' },
    }),
    calls('save_document', {
      artifactId: plan!.artifactId,
      title: 'Plan for the season opening',
      type: 'plan',
      content: PLAN.replace('1. The letter, with', '1. The letter, on **Friday 6 March**, with'),
      reason: 'The letter goes out two weeks earlier.',
    }),
    proposal,
    calls('propose_rule_change', {
      slug: 'write-for-customers',
      changes: [{ find: LAST_STEP, replace: `${LAST_STEP}\n${LEARNT_STEP}` }],
      reason: 'You sent the plan back because harbour masters only read their e-mail on Fridays.',
    }),
    says('The letter now goes out on **6 March**, a Friday. Everything else is as before.'),
  )
  await agent.ends(sessionId)

  clock.minutesAgo(5 * HOUR)
  await founder.saveCxNotes({ workspaceSlug, content: SUPPORT_NOTES, expectedRevision: '', reason: '' })
}

/**
 * The proposed rule change searches for this line and puts it back with `LEARNT_STEP` below it, so
 * the step is added and nothing is lost. The search text has to equal the line in the rule.
 */
const LAST_STEP = '5. Read it aloud, and cut what you would not say to someone across a table.'
const LEARNT_STEP =
  '6. Send letters to harbour masters on a Friday: many of them are at the office on no other day.'

/**
 * Gives no `artifactId`, unlike the later revision of the plan, which names the document it
 * changes. Within this module the name hides the browser's global `document`.
 */
const document = (title: string, content: string): Entry =>
  calls('save_document', { title, content, type: 'plan' })

/**
 * The letter must stay first, because the second round changes `tasks[0]`. Its date of 20 March
 * becomes 6 March there, the two weeks that the founder asked for.
 */
const TASKS = [
  {
    title: 'Write to all marinas',
    description: 'One letter, sent on Friday 20 March, in Danish, German and Swedish.',
    outcome: 'Every harbour master knows what to check before 1 April.',
    acceptanceCriteria: 'Sent to all 61; answers reach the support inbox.',
    status: 'ready',
    priority: 'high',
    capability: 'sales',
    horizon: 'now',
  },
  {
    title: 'Checklist in each marina’s office',
    description: 'Berths, prices, opening hours and payout account, each with a tick.',
    acceptanceCriteria: 'A marina with four ticks can be booked from 1 April without our help.',
    capability: 'build',
    horizon: 'now',
  },
  { title: 'Season page for boaters', outcome: 'Boaters see which marinas are open.', horizon: 'next' },
]

/**
 * "1. The letter, with" is searched for when the plan is revised, so change it only together with
 * that call.
 */
const PLAN = `# Plan for the season opening

Marinas first, boaters second: nobody should book a berth that its harbour master doesn’t know of.

## Order
1. The letter, with a link to the checklist.
2. The checklist, ready a week later.
3. The season page, once 40 marinas are done.

## What could go wrong
Some harbour masters read no e-mail in winter. Jonas calls those who haven’t answered after ten days.
`

const LETTER = `# Letter to the marinas

Ahoy! The season opens on **1 April**. Four things to check, five minutes at most: your berths, your prices, your
opening hours and the account we pay out to.

## After the letter
Answers go to support. Whoever hasn’t opened the checklist after ten days gets a call.
`

const SUPPORT_NOTES = `# What support should know

- **Refunds**: boaters get their money back until 24 hours before arrival. After that the marina decides, not we.
- **Double bookings**: the boater who paid first keeps the berth. Offer the other one the nearest marina, and tell Maren.
- **Beam unknown**: ask for the boat’s model; the beam is in the list that Jonas keeps.

## Words
We say *berth*, never *slot*, and *harbour master*, never *admin*.
`
