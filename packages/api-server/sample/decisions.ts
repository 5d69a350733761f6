import { randomUUID } from 'node:crypto'
import { planFor } from './builds.ts'
import { calls } from './sample-agent.ts'
import { DAY, HOUR, says, type WorkspaceScene } from './scene.ts'

/** A queue with every type of action that the screens know, one they don't, and one that is out of date. */
export async function sampleDecisions({ founder, agent, clock, workspaceSlug }: WorkspaceScene) {
  clock.minutesAgo(4 * DAY)
  const { sessionId } = await founder.startMission({
    workspaceSlug,
    objective: 'Open the season on 1 April with every marina ready and boaters who know it.',
  })
  await agent.reports(
    sessionId,
    calls('update_initiative', {
      title: 'Season opening',
      summary: 'Posts, one ad, a credit for early birds.',
      stage: 'Proposed',
    }),
  )
  const [task] = (await agent.reports(
    sessionId,
    calls('save_task', { fields: { title: 'Write to all marinas', status: 'ready', priority: 'normal' } }),
  )) as [{ taskId: string }]

  const asked = proposals(task.taskId)
  for (const [number, { type, risk, payload }] of asked.entries()) {
    clock.minutesAgo((asked.length - number) * 9 * HOUR)
    await agent.reports(sessionId, calls('propose_action', { type, risk, payload }))
  }
  await agent.reports(sessionId, says('Everything that reaches the outside waits for you in Decisions.'))
  await agent.ends(sessionId)

  const queue = await founder.listDecisionQueue({ workspaceSlug })
  const refund = queue.find(row => row.kind === 'action' && row.type === 'send_reply')
  if (refund?.kind === 'action')
    await founder.decideAction({
      actionId: refund.id,
      decision: 'reject',
      reason: 'I will call them myself.',
    })
  const { items } = await founder.listNotifications({ workspaceId: await idOf(founder, workspaceSlug) })
  for (const item of items.slice(8)) await founder.markNotificationRead({ id: item.id })
}

async function idOf(founder: WorkspaceScene['founder'], slug: string) {
  return (await founder.listWorkspaces()).find(workspace => workspace.slug === slug)!.id
}

type Proposal = {
  type: string
  risk: 'Spend' | 'Critical' | 'Authorize' | 'Write' | 'Draft'
  payload: Record<string, unknown>
}

const proposals = (taskId: string): Proposal[] => [
  { type: 'approve_initiative_plan', risk: 'Write', payload: planFor('Season opening', taskId) },
  {
    type: 'change_initiative_plan',
    risk: 'Write',
    payload: {
      summary: 'Write to the marinas earlier, and in two languages.',
      initiativeTitle: 'Season opening',
      edits: [
        {
          op: 'update',
          recordId: taskId,
          title: 'Write to all marinas',
          changes: { priority: { before: 'normal', after: 'high' } },
        },
        {
          op: 'create',
          title: 'Translate the letter into German',
          changes: { priority: { before: null, after: 'normal' } },
        },
      ],
      titles: { [taskId]: 'Write to all marinas' },
    },
  },
  {
    type: 'update_operating_document',
    risk: 'Draft',
    payload: {
      slug: 'tone-of-voice',
      title: 'Tone of voice',
      scope: 'workspace',
      reason: 'You changed “Dear customer” to “Ahoy” three times this week.',
      sources: [],
      before: 'Greet with “Dear customer”.',
      after: 'Greet with “Ahoy” and the first name.',
    },
  },
  {
    type: 'publish_social_post',
    risk: 'Write',
    payload: {
      postId: randomUUID(),
      reason: 'The season opens in a week.',
      intent: {
        text: 'Masts up! From 1 April you can book your berth again. ⛵',
        media: [],
        destinations: [
          { platform: 'instagram', accountId: 'ig' },
          { platform: 'linkedin', accountId: 'li' },
        ],
        time: null,
      },
      labels: { ig: '@tidewater.app', li: 'Tidewater' },
    },
  },
  {
    type: 'run_ad',
    risk: 'Spend',
    payload: {
      intent: { op: 'boost' },
      labels: {
        name: 'Masts up!',
        creative: 'Season post',
        account: '@tidewater.app',
        platform: 'instagram',
      },
      ad: { dailyBudgetCents: 1500, currency: 'EUR', endsAt: null },
    },
  },
  {
    type: 'generate_media',
    risk: 'Spend',
    payload: {
      request: {
        title: 'Harbour at sunrise',
        prompt: 'A small marina at sunrise, masts, calm water',
        model: 'video',
      },
      quote: { estimatedCostCents: 1234 },
    },
  },
  { type: 'execute_workspace_mcp', risk: 'Critical', payload: creditForEarlyBirds() },
  {
    type: 'execute_workspace_mcp',
    risk: 'Critical',
    payload: { preparationId: 'from an earlier version', reason: 'This proposal can no longer be read.' },
  },
  {
    type: 'connect_mailbox',
    risk: 'Authorize',
    payload: {
      actionPreview: { summary: 'Read replies to the marina letter' },
      reason: 'To see who answered.',
    },
  },
  {
    type: 'send_reply',
    risk: 'Write',
    payload: { toolName: 'mcp__support__send_reply', toolInput: { command: { kind: 'send_reply' } } },
  },
]

function creditForEarlyBirds() {
  const id = randomUUID
  const at = new Date().toISOString()
  const hash = 'a1'.repeat(32)
  return {
    preparationId: id(),
    preparationVersionId: id(),
    preparation: {
      schemaVersion: 1,
      workspaceId: id(),
      operationId: id(),
      operationVersionId: id(),
      definition: {
        schemaVersion: 1,
        enabled: true,
        connectionId: id(),
        connectionRevision: hash,
        contract: {
          schemaVersion: 1,
          key: 'credit_marina',
          title: 'Credit a marina',
          description: 'Adds a credit to the marina’s next invoice.',
          targetField: 'marina',
          fields: [
            { key: 'marina', label: 'Marina', required: true, type: 'identity' },
            {
              key: 'cents',
              label: 'Amount in cents',
              required: true,
              type: 'integer',
              minimum: 1,
              maximum: 10_000,
            },
          ],
          effects: ['credit_balance', 'email'],
        },
        tools: { apply: 'credit_marina' },
        schemaHash: hash,
        targetQuery: { queryId: id(), versionId: id() },
        verifiedAt: at,
      },
      arguments: { marina: 'svendborg', cents: 4900 },
      target: {
        id: 'svendborg',
        label: 'Marina Svendborg',
        revision: '17',
        facts: { plan: 'Season', balance: '0 €' },
        readAt: at,
      },
      preparedAt: at,
      expiresAt: new Date(Date.now() + 86_400_000).toISOString(),
    },
  }
}
