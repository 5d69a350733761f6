// A founder with an initiative whose plan is approved, and an agent that says what the case wants.
import { randomUUID } from 'node:crypto'
import { emptyWorkDocument, type WorkDocument } from '@quorvane/operating-contracts'
import { calls } from '../../sample/sample-agent.ts'
import { founderAtWork } from '../../testing/founder-at-work.ts'

export type Stage = Awaited<ReturnType<typeof setStage>>

/** Brings something about, lets it happen, and expects what the follower makes of it. */
export type Case = (stage: Stage) => Promise<void>

/** One case for each answer that a follower gives; "stays" is an answer too. */
export type CasesOf<Follows> = { [Kind in keyof Follows]: { [Way in keyof Follows[Kind]]: Case } }

export async function setStage() {
  const at = await founderAtWork()
  const { founder, agent, workspaceSlug } = at
  const { sessionId: missionId } = await founder.startMission({ workspaceSlug, objective: 'Open the season' })

  async function use<Answer>(name: string, input: Record<string, unknown>, sessionId = missionId) {
    return (await agent.reports(sessionId, calls(name, input)))[0] as Answer
  }
  const waiting = async () =>
    (await founder.listDecisionQueue({ workspaceSlug })).flatMap(row => (row.kind === 'action' ? [row] : []))
  async function decide(type: string, decision: 'approve' | 'reject' = 'approve') {
    const { id, actionHash } = (await waiting()).find(row => row.type === type)!
    await founder.decideAction({ actionId: id, decision, expectedActionHash: actionHash })
  }
  const workItem = async (recordId: string) =>
    (await founder.getWorkItem({ workspaceSlug, recordId }))!.document

  const { taskId } = await use<{ taskId: string }>('save_task', { fields: { title: 'Prices' } })
  const { artifactId } = await use<{ artifactId: string }>('save_document', { title: 'Plan', content: 'x' })
  await use('propose_plan', { target: 'Ten bookings', closeCondition: 'By May', plan: artifactId })
  await decide('approve_initiative_plan')

  return {
    ...at,
    missionId,
    taskId,
    use,
    waiting,
    decide,
    workItem,
    mission: (sessionId = missionId) => founder.getMission({ sessionId }),
    abandon: () => founder.closeMission({ sessionId: missionId }),
    resolve: () => founder.resolveMission({ sessionId: missionId, verdict: 'met', summary: 'Done.' }),
    /** Abandoned first. */
    async reopen() {
      await founder.closeMission({ sessionId: missionId })
      await founder.steerMission({ sessionId: missionId, content: 'Go on' })
    },
    async discuss() {
      const idea = { title: 'Idea', openingMessage: 'An idea', requestId: randomUUID() }
      return (await founder.startWorkspaceDiscussion({ workspaceSlug, ...idea })).sessionId
    },
    async archive(sessionId: string) {
      const { updatedAt } = await founder.getMission({ sessionId })
      await founder.updateWorkspaceDiscussion({
        workspaceSlug,
        sessionId,
        expectedUpdatedAt: updatedAt,
        archived: true,
      })
    },
    async build(objective = 'Go') {
      const task = { workspaceSlug, missionId, taskId, objective }
      return (await founder.startBuildSession(task)).sessionId
    },
    statusOf: async (sessionId: string) => (await founder.getBuildSession({ sessionId })).status,
    async saveTask(fields: object, recordId = taskId) {
      const document = { ...(await workItem(recordId)), ...fields }
      await founder.saveWorkItem({ workspaceSlug, recordId, expectedRevision: document.revision, document })
    },
    /** The founder's own, outside of any plan. */
    async newTask(fields: Partial<WorkDocument>) {
      const document = { ...emptyWorkDocument('task', 'Berths'), ...fields }
      return (await founder.saveWorkItem({ workspaceSlug, document })).id
    },
    /** An approved change of the plan's only task. */
    async changePlan(edit: object) {
      await use('propose_plan_change', { summary: 'Otherwise', edits: [{ taskId, ...edit }] })
      await decide('change_initiative_plan')
    },
  }
}
