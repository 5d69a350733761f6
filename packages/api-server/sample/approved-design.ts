/*
 * Plays a design from request to approval: the agent asks for it, the screens are delivered under
 * the returned job id, and the founder approves the queue row with that id, which is also
 * returned.
 */
import { calls } from './sample-agent.ts'
import type { WorkspaceScene } from './scene.ts'

/** A design that the initiative's agent asked for, with its screens drawn and the founder's yes. */
export async function approvedDesign(
  { founder, agent, workspaceSlug }: Pick<WorkspaceScene, 'founder' | 'agent' | 'workspaceSlug'>,
  missionId: string,
  title = 'Board',
  previousJobId?: string,
) {
  const [asked] = await agent.reports(
    missionId,
    calls('request_design', { title, prompt: 'Calm', previousJobId }),
  )
  const { jobId } = asked as { jobId: string }
  await agent.designs(jobId, 'set-1', 'Calm and clear')
  const queue = await founder.listDecisionQueue({ workspaceSlug })
  const waiting = queue.find(row => row.kind === 'design' && row.jobId === jobId)
  // Narrows the type as well as catching a missing row.
  if (waiting?.kind !== 'design') throw new Error('The design does not wait for the founder.')
  await founder.approveInitiativeDesign(waiting)
  return waiting
}
