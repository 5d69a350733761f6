/*
 * Takes a mission from an unwritten plan to an approved one: the agent saves the plan as a
 * document, proposes it by its artifact id and ends its turn, and then the founder approves the
 * matching row of the decision queue.
 */
import { calls } from './sample-agent.ts'
import type { WorkspaceScene } from './scene.ts'

interface Plan {
  title: string
  content: string
  target: string
  closeCondition: string
  onlyReworded?: ('target' | 'closeCondition')[]
}

/** The agent puts its plan before the founder, who approves it: the next turn begins with that news. */
export async function agreeOnPlan(
  { founder, agent, workspaceSlug }: Pick<WorkspaceScene, 'founder' | 'agent' | 'workspaceSlug'>,
  missionId: string,
  { title, content, ...promised }: Plan,
) {
  const [plan] = (await agent.reports(
    missionId,
    calls('save_document', { title, type: 'plan', content }),
  )) as [{ artifactId: string }]
  await agent.reports(missionId, calls('propose_plan', { ...promised, plan: plan.artifactId }))
  await agent.ends(missionId)
  const queue = await founder.listDecisionQueue({ workspaceSlug })
  const action = queue.find(row => row.kind === 'action' && row.missionId === missionId)
  // Checking the kind again also narrows the row's type, so that actionHash can be read below.
  if (action?.kind !== 'action') throw new Error('The sample has no plan to approve.')
  await founder.decideAction({
    actionId: action.id,
    decision: 'approve',
    expectedActionHash: action.actionHash,
  })
}
