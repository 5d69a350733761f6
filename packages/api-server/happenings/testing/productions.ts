import { expect } from 'vitest'
import type { productionFollower } from '../../productions/follower.ts'
import { production } from '../../testing/requests/films.ts'
import type { CasesOf, Stage } from './stage.ts'

/** Its agent is at work, and a paid take waits for a yes. */
async function produce({ founder, workspaceSlug, missionId, use }: Stage) {
  const { runId } = await production({ founder, own: { workspaceSlug } }, { missionId })
  await founder.resumeCreativeRun({ workspaceSlug, runId, expectedRevision: 0 })
  const scene = { title: 'Dawn', prompt: 'A boat leaves.', durationSeconds: 10 }
  const film = { title: 'Dawn', script: 'Off they go.', scenes: [scene] }
  type Saved = { projectId: string; scenes: { id: string }[] }
  const { projectId, scenes } = await use<Saved>('save_candidate', film, runId)
  const take = { projectId, sceneId: scenes[0]!.id, prompt: 'A boat leaves.', durationSeconds: 10 }
  await use('generate_take', take, runId)
  return { runId, projectId, film }
}
const standing = async ({ founder, workspaceSlug, waiting }: Stage) => {
  const [run] = await founder.listCreativeRuns({ workspaceSlug })
  return [run!.state, ...(await waiting()).map(({ type }) => type)]
}

export const productionCases: CasesOf<typeof productionFollower> = {
  scene: {
    async removed(stage) {
      const { runId, projectId, film } = await produce(stage)
      expect(await standing(stage)).toEqual(['planning', 'generate_media'])
      await stage.use('save_candidate', { ...film, projectId }, runId)
      expect(await standing(stage)).toEqual(['planning'])
    },
  },
  initiative: {
    async abandoned(stage) {
      const { founder, workspaceSlug } = stage
      const { runId } = await produce(stage)
      const { revision: expectedRevision } = (await founder.getCreativeRun({ workspaceSlug, runId }))!
      await founder.stopCreativeRun({ workspaceSlug, runId, expectedRevision })
      await produce(stage)
      await stage.abandon()
      expect(await standing(stage)).toEqual(['paused'])
    },
    async resolved(stage) {
      await produce(stage)
      await stage.resolve()
      expect(await standing(stage)).toEqual(['planning', 'generate_media'])
    },
    async reopened(stage) {
      await produce(stage)
      await stage.reopen()
      expect(await standing(stage)).toEqual(['paused'])
    },
  },
}
