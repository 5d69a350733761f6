import { expect } from 'vitest'
import type { buildFollower } from '../../builds/follower.ts'
import { startBuild } from '../../builds/start-build.ts'
import { approvedDesign } from '../../sample/approved-design.ts'
import { ownerOf } from '../../store/owned.ts'
import type { CasesOf, Stage } from './stage.ts'

async function anotherTask(
  { use, decide, founder, workspaceSlug }: Stage,
  fields: { title: string; parentId?: string },
) {
  await use('propose_plan_change', { summary: 'More', edits: [{ op: 'create', fields }] })
  await decide('change_initiative_plan')
  const items = await founder.listWorkItems({ workspaceSlug })
  return items.find(({ document }) => document.title === fields.title)!.id
}

/** It waits for another task, so it has not begun. */
async function waitingBuild(stage: Stage) {
  const dependencyIds = [await anotherTask(stage, { title: 'Before' })]
  await stage.changePlan({ op: 'update', fields: { dependencyIds } })
  return stage.build('Prices')
}

/** A Build whose task has another beneath it. */
async function deliveredWithSubtask(stage: Stage) {
  const id = await anotherTask(stage, { title: 'Winter prices', parentId: stage.taskId })
  const sessionId = await stage.build()
  await stage.agent.ends(sessionId)
  /** Its agent hears what it was told, and delivers again. */
  const hear = async () => {
    await stage.founder.steerMission({ sessionId, content: 'Go on' })
    await stage.agent.ends(sessionId)
  }
  return { id, sessionId, hear }
}

export const buildCases: CasesOf<typeof buildFollower> = {
  initiative: {
    async abandoned(stage) {
      const sessionId = await stage.build()
      await stage.abandon()
      expect(await stage.statusOf(sessionId)).toBe('CANCELLED')
    },
    async resolved(stage) {
      const sessionId = await stage.build()
      await stage.agent.ends(sessionId)
      await stage.resolve()
      expect(await stage.statusOf(sessionId)).toBe('COMPLETED')
      expect(await stage.workItem(stage.taskId)).toMatchObject({ status: 'done' })
    },
    async reopened(stage) {
      const sessionId = await stage.build()
      await stage.reopen()
      expect(await stage.statusOf(sessionId)).toBe('CANCELLED')
    },
  },
  discussion: {
    async closed(stage) {
      const sessionId = await stage.build()
      await stage.archive(await stage.discuss())
      expect(await stage.statusOf(sessionId)).toBe('BUILDING')
    },
  },
  task: {
    async added(stage) {
      const sessionId = await stage.build()
      await stage.agent.ends(sessionId)
      await anotherTask(stage, { title: 'Winter prices', parentId: stage.taskId })
      expect(await stage.statusOf(sessionId)).toBe('BUILDING')
    },
    async reworded(stage) {
      const sessionId = await waitingBuild(stage)
      await stage.changePlan({ op: 'update', fields: { title: 'Winter prices' } })
      expect(await stage.founder.getBuildSession({ sessionId })).toMatchObject({ title: 'Winter prices' })
    },
    async done(stage) {
      const sessionId = await waitingBuild(stage)
      await stage.saveTask({ status: 'done' })
      expect(await stage.statusOf(sessionId)).toBe('CANCELLED')
    },
    async dropped(stage) {
      const sessionId = await waitingBuild(stage)
      await stage.changePlan({ op: 'archive' })
      expect(await stage.statusOf(sessionId)).toBe('CANCELLED')
    },
    async handedOver(stage) {
      const sessionId = await waitingBuild(stage)
      await stage.changePlan({ op: 'update', fields: { executor: 'founder' } })
      expect(await stage.statusOf(sessionId)).toBe('CANCELLED')
    },
    async wantedAgain(stage) {
      const { id, sessionId, hear } = await deliveredWithSubtask(stage)
      await stage.saveTask({ status: 'cancelled' }, id)
      // It was delivered with it, and knows of nothing else.
      await stage.saveTask({ status: 'ready' }, id)
      expect(await stage.statusOf(sessionId)).toBe('READY_FOR_REVIEW')
      await hear()
      await stage.saveTask({ status: 'cancelled' }, id)
      await hear()
      await stage.saveTask({ status: 'ready' }, id)
      expect(await stage.statusOf(sessionId)).toBe('BUILDING')
      await stage.saveTask({ status: 'cancelled' })
      await stage.saveTask({ status: 'ready' })
      expect(await stage.statusOf(sessionId)).toBe('CANCELLED')
    },
    async handedBack(stage) {
      const { id: taskId, sessionId, hear } = await deliveredWithSubtask(stage)
      await stage.changePlan({ op: 'update', taskId, fields: { executor: 'founder' } })
      await hear()
      expect(await stage.statusOf(sessionId)).toBe('READY_FOR_REVIEW')
      await stage.changePlan({ op: 'update', taskId, fields: { executor: 'build' } })
      expect(await stage.statusOf(sessionId)).toBe('BUILDING')
    },
    async placed(stage) {
      const { id: taskId, sessionId, hear } = await deliveredWithSubtask(stage)
      await stage.changePlan({ op: 'update', taskId, fields: { parentId: null } })
      await hear()
      expect(await stage.statusOf(sessionId)).toBe('READY_FOR_REVIEW')
      await stage.changePlan({ op: 'update', taskId, fields: { parentId: stage.taskId } })
      expect(await stage.statusOf(sessionId)).toBe('BUILDING')
      const { events } = await stage.mission(sessionId)
      expect(events.filter(({ type }) => type === 'approval').map(({ title }) => title)).toEqual([
        'Task taken out: Winter prices',
        'Task added: Prices › Winter prices',
      ])
      const signs = await anotherTask(stage, { title: 'Signs' })
      await stage.use('propose_build', { taskId: signs })
      await stage.changePlan({ op: 'update', taskId: signs, fields: { parentId: stage.taskId } })
      expect(await stage.waiting()).toEqual([])
    },
    async moved(stage) {
      const taskId = await stage.newTask({ title: 'A bug' })
      const bug = { title: 'A bug', objective: 'Mend it', initiative: null, taskId }
      const { services, workspace } = stage
      const accountId = ownerOf(services.store, workspace.id)
      const place = { workspaceId: workspace.id, accountId }
      const sessionId = services.store.write(touch => startBuild(services, touch, { ...place, ...bug }))
      await stage.saveTask({ missionId: stage.missionId }, taskId)
      expect(await stage.statusOf(sessionId)).toBe('BUILDING')
    },
  },
  workingFolder: {
    async chosen(stage) {
      const sessionId = await waitingBuild(stage)
      await stage.use('propose_build', { taskId: await anotherTask(stage, { title: 'Signs' }) })
      const workingDirectory = '/code/harbour'
      await stage.founder.setInitiativeWorkingFolder({ sessionId: stage.missionId, workingDirectory })
      expect(await stage.founder.getBuildSession({ sessionId })).toMatchObject({ workingDirectory })
      expect(await stage.waiting()).toMatchObject([{ payload: { workingDirectory } }])
    },
  },
  design: {
    async approved(stage) {
      const sessionId = await stage.build()
      await approvedDesign(stage, stage.missionId, 'Sign')
      expect(await stage.founder.getBuildSession({ sessionId })).toMatchObject({ design: { title: 'Sign' } })
    },
  },
  build: {
    async accepted(stage) {
      const sessionId = await stage.build()
      await stage.founder.updateBuildSession({ sessionId, completed: true })
      expect(await stage.workItem(stage.taskId)).toMatchObject({ status: 'done' })
    },
    async cancelled(stage) {
      await stage.agent.ends(await stage.build())
      expect(await stage.workItem(stage.taskId)).toMatchObject({ status: 'in_review' })
      await stage.abandon()
      expect(await stage.workItem(stage.taskId)).toMatchObject({ status: 'ready' })
    },
    async reopened(stage) {
      const sessionId = await stage.build()
      await stage.founder.updateBuildSession({ sessionId, completed: true })
      await stage.founder.steerMission({ sessionId, content: 'The total is wrong' })
      expect(await stage.workItem(stage.taskId)).toMatchObject({ status: 'in_progress' })
    },
  },
}
