import { expect } from 'vitest'
import type { productionFollower } from '../../productions/follower.ts'
import { finishProduction } from '../../sample/finish-production.ts'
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
  video: {
    async changed(stage) {
      const { founder, workspaceSlug, workspace, services } = stage
      const { runId } = await production({ founder, own: { workspaceSlug } }, {})
      const own = { workspace_id: workspace.id, created_at: '', mime_type: 'video/mp4' }
      services.store.write(() => {
        services.store.insert('uploads', { ...own, key: 'film', bytes: 1 })
        services.store.insert('media', { ...own, id: 'film', storage_key: 'film', title: 'Dawn' })
      })
      const projectId = finishProduction(services.store, workspace.id, runId, 'film')
      const { document } = await founder.getVideoProject({ workspaceSlug, projectId })
      const saves = async (script: string, expectedRevision: number) => {
        const change = { expectedRevision, document: { ...document, script } }
        await founder.saveVideoProject({ workspaceSlug, projectId, ...change })
        const { candidates, renders } = (await founder.getCreativeRun({ workspaceSlug, runId }))!
        return renders[0]!.projectVersionId === candidates[0]!.versionId
      }
      expect(await saves('690 kr each', document.revision)).toBe(false)
      expect(await saves(document.script, document.revision + 1)).toBe(true)
    },
  },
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
