import { expect } from 'vitest'
import type { workFollower } from '../../work/follower.ts'
import type { CasesOf, Stage } from './stage.ts'

/** A subtask of the plan's task; answers how it stands. */
async function subtask(stage: Stage) {
  const { founder, workspaceSlug, taskId: parentId } = stage
  await stage.use('propose_plan_change', {
    summary: 'More',
    edits: [{ op: 'create', fields: { title: 'Winter prices', parentId } }],
  })
  await stage.decide('change_initiative_plan')
  const items = await founder.listWorkItems({ workspaceSlug })
  const { id } = items.find(({ document }) => document.parentId === parentId)!
  return async () => (await stage.workItem(id)).status
}

export const workCases: CasesOf<typeof workFollower> = {
  task: {
    async added(stage) {
      const before = await stage.workItem(stage.taskId)
      await subtask(stage)
      expect(await stage.workItem(stage.taskId)).toEqual(before)
    },
    async dropped(stage) {
      const status = await subtask(stage)
      await stage.changePlan({ op: 'archive' })
      expect(await status()).toBe('cancelled')
    },
    async wantedAgain(stage) {
      const status = await subtask(stage)
      const before = await status()
      await stage.saveTask({ status: 'cancelled' })
      expect(await status()).toBe('cancelled')
      await stage.saveTask({ status: 'ready' })
      expect(await status()).toBe(before)
    },
    async moved(stage) {
      const parentId = await stage.newTask({ title: 'Letters' })
      const id = await stage.newTask({ title: 'Stamps', parentId })
      const { missionId } = stage
      const { status } = await stage.workItem(id)
      await stage.saveTask({ status: 'cancelled' }, parentId)
      await stage.saveTask({ missionId }, parentId)
      expect(await stage.workItem(id)).toMatchObject({ missionId, status: 'cancelled' })
      await stage.saveTask({ status: 'ready' }, parentId)
      expect(await stage.workItem(id)).toMatchObject({ missionId, status })
    },
    async reworded(stage) {
      const status = await subtask(stage)
      const before = await status()
      await stage.changePlan({ op: 'update', fields: { title: 'All prices' } })
      expect(await status()).toBe(before)
    },
    async done(stage) {
      const status = await subtask(stage)
      const before = await status()
      await stage.saveTask({ status: 'done' })
      expect(await status()).toBe(before)
    },
    async handedOver(stage) {
      const status = await subtask(stage)
      const before = await status()
      await stage.changePlan({ op: 'update', fields: { executor: 'founder' } })
      expect(await status()).toBe(before)
    },
    async handedBack(stage) {
      const status = await subtask(stage)
      const before = await status()
      await stage.changePlan({ op: 'update', fields: { executor: 'founder' } })
      await stage.changePlan({ op: 'update', fields: { executor: 'build' } })
      expect(await status()).toBe(before)
    },
    async placed(stage) {
      const parentId = await stage.newTask({ title: 'Letters' })
      const id = await stage.newTask({ title: 'Stamps', parentId })
      await stage.saveTask({ parentId: await stage.newTask({ title: 'Mail' }) }, parentId)
      expect(await stage.workItem(id)).toMatchObject({ parentId })
    },
  },
}
