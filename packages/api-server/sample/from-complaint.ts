/*
 * Turns an open customer case into an initiative and takes it as far as a question to the founder.
 * The order follows the dependencies: the mission needs the case, the Build needs the mission and
 * the task, and the plan and design are settled before the Build starts. Once the Build has ended
 * with an error, the agent takes one more turn to prepare the follow-up and ask how to go on.
 */
import { agreeOnPlan } from './agree-on-plan.ts'
import { approvedDesign } from './approved-design.ts'
import { calls } from './sample-agent.ts'
import { HOUR, says, type WorkspaceScene } from './scene.ts'

/**
 * The mission and its Build share this folder.
 */
const FOLDER = '/Users/maren/code/tidewater'

/**
 * An initiative that began with a customer's case. Its Build worked against an approved design and failed, what should
 * go on afterwards is prepared, and its agent waits for a reply.
 */
export async function sampleFromComplaint(scene: WorkspaceScene) {
  const { founder, agent, clock, workspaceSlug } = scene
  const { items } = await founder.listCases({ workspaceSlug, filter: 'open' })
  // The case must already exist under this title and be open, or reading its id throws.
  const complaint = items.find(({ title }) => title === 'Refund for a stay that I only moved')!
  clock.minutesAgo(7 * HOUR)
  const { sessionId: missionId } = await founder.startMission({
    workspaceSlug,
    objective: `Resolve the customer case: ${complaint.title}`,
    caseId: complaint.id,
    workingDirectory: FOLDER,
  })
  const title = 'Let a moved stay keep its payment'
  // The empty first place skips the answer about the initiative; the second belongs to the task,
  // whose id the Build needs.
  const [, task] = (await agent.reports(
    missionId,
    calls('update_initiative', {
      title: 'Move a stay, pay once',
      summary: 'The payment moves along with the stay.',
    }),
    calls('save_task', {
      fields: { title, acceptanceCriteria: 'Moving to a night of the same price charges nothing.' },
    }),
  )) as [unknown, { taskId: string }]
  await agreeOnPlan(scene, missionId, {
    title: 'Plan for moved stays',
    content:
      '# Plan\n\nMove the payment first. Then show boaters the old night, the new one and the difference.',
    target: 'Nobody pays twice for a stay that was only moved.',
    closeCondition: 'No such refund in four weeks.',
  })
  await approvedDesign(scene, missionId, 'The old night and the new one')
  const { sessionId: buildId } = await founder.startBuildSession({
    workspaceSlug,
    objective: title,
    missionId,
    taskId: task.taskId,
    workingDirectory: FOLDER,
  })
  // The second argument is the reason for the failure; the turns that end well pass none.
  await agent.ends(buildId, 'The payment provider’s test account has expired.')
  // The next turn begins with all that news.
  await agent.ends(missionId)
  // The observation and the automation are reported before the wait, and the question comes last.
  // The schedule is a cron expression for Mondays at 8:00.
  await agent.reports(
    missionId,
    calls('plan_observation', {
      name: 'Refunds after a move',
      question: 'Do boaters still pay twice when they move a stay?',
      measures: [{ label: 'Refunds within a day of a move', role: 'outcome' }],
    }),
    calls('plan_automation', {
      name: 'Payments that stayed behind',
      guidance: 'List moved stays whose payment still belongs to the old night.',
      schedule: '0 8 * * 1',
    }),
    calls('await_reply', {}),
    says(
      'The Build needs a new test account at the payment provider, which only you can open. Shall I wait for it, or test with a payment of one cent?',
    ),
  )
  await agent.ends(missionId)
}
