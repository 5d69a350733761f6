// The agents that work by themselves: a brief each morning, and two of the founder's own.
import type { AutomationConfig } from '@quorvane/operating-contracts'
import { calls, type Entry } from './sample-agent.ts'
import { DAY, HOUR, says, type WorkspaceScene } from './scene.ts'

/**
 * Saves two automations and plays past runs of one of them and of the brief. The initiatives that
 * the briefs link to must be on the board already, as it is read once, at the start.
 */
export async function sampleAutomations({ founder, agent, clock, workspaceSlug }: WorkspaceScene) {
  const board = await founder.listMissionBoard({ workspaceSlug })
  // Finds the id by the exact title, so a title changed where the initiative is made has to change
  // here too.
  const linked = (title: string) => `[${title}](/initiatives/${board.find(row => row.title === title)?.id})`

  // Plays one run at a given age: the clock goes back first, then the run's conversation is looked
  // up, because the agent reports to the conversation and not to the run.
  async function runs(id: string, ago: number, entries: Entry[], failure?: string) {
    clock.minutesAgo(ago)
    const { runId } = await founder.runAutomation({ workspaceSlug, id })
    const { conversationId } = await founder.getAutomationConversation({ workspaceSlug, runId })
    // A run may fail before it says anything; the empty list then skips the report.
    if (entries.length) await agent.reports(conversationId, ...entries)
    await agent.ends(conversationId, failure)
  }
  // The given config is spread last, so it may override the shared engine and model. The cast
  // means the compiler does not notice a field that is left out.
  const save = async (config: Partial<AutomationConfig>, enabled = true) => {
    const common = { version: 2, engine: 'claude', model: 'claude-sonnet-5-5' }
    const whole = { ...common, ...config } as AutomationConfig
    return (await founder.saveAutomation({ workspaceSlug, config: whole, enabled })).id
  }

  // Earlier than the first run below, which is two days old.
  clock.minutesAgo(9 * DAY)
  const digest = await save({
    kind: 'scheduled',
    cronExpression: '0 8 * * 1-5',
    name: 'What harbour masters say',
    guidance:
      'Collect what harbour masters wrote to us since the last run. Name what comes up more than once, with one sentence that someone really wrote.',
  })
  // Saved switched off, and its id is not kept since no run of it is played.
  await save(
    {
      kind: 'reactive',
      eventSource: 'payments',
      eventTypes: ['payment.failed'],
      name: 'Failed payments',
      guidance: 'Find out why the payment failed and draft a friendly note to the boater.',
    },
    false,
  )
  await runs(
    digest,
    2 * DAY,
    [],
    'Claude reached the limit of your plan. It goes on after the reset at 18:00.',
  )
  await runs(digest, DAY, [
    calls('save_document', {
      title: 'What harbour masters say',
      content:
        '# What harbour masters say\n\n- **Storm evenings** (4 of 9 letters): “I still print the list when the wind turns.”\n- **Moving boats** (3): they do it twice, on the map and on paper.',
    }),
    says(
      'Four of nine harbour masters still print the list on stormy evenings. Nothing else came up more than twice.',
    ),
  ])

  const { automations } = await founder.listAutomations({ workspaceSlug })
  // Not saved here: the workspace has to come with an automation of this name.
  const brief = automations.find(({ config }) => config.name === 'Brief')!
  await runs(brief.id, 2 * DAY + 2 * HOUR, [
    says(
      `Nothing needs you today. ${linked('Pay before arrival')} runs at eight marinas without a failed refund.`,
    ),
  ])
  await runs(brief.id, DAY + 2 * HOUR, [
    says(
      `One decision: ${linked('Storm evening board')} has a design that waits since Sunday. I would take it; the list version is approved already.`,
    ),
  ])
  // Joined with blank lines, which keep the headings and the paragraphs apart in Markdown.
  await runs(brief.id, 2 * HOUR, [
    says(
      [
        `**${linked('Season opening')}** waits for your yes to its plan. I would approve it: the letter goes out on 6 March, and every week later costs renewals.`,
        '## Also yours to decide',
        `- ${linked('Move a boat with one drag')}: a change of the plan. It drops the undo history and saves a week.`,
        `- ${linked('Storm evening board')}: the map version, for the third day.`,
        '## What moved',
        `- ${linked('No double bookings')} is open again. The kiosk books without the lock; a fix is on its way.`,
        '## Stuck',
        '- The payout job can’t be moved while the package registry is out of reach. It tries again when you say so.',
      ].join('\n\n'),
    ),
  ])
}
