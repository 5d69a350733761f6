import { expect } from 'vitest'
import type { observationFollower } from '../../observations/follower.ts'
import { measureOf, observationOfMeasures } from '../../testing/observation-config.ts'
import type { CasesOf, Stage } from './stage.ts'

async function observe({ founder, workspaceSlug, missionId }: Stage) {
  const config = observationOfMeasures([measureOf()], { missionId })
  await founder.saveObservation({ workspaceSlug, config })
}
const statuses = async ({ founder, workspaceSlug }: Stage) =>
  (await founder.listObservations({ workspaceSlug })).observations.map(
    ({ config }) => config.observation.status,
  )

export const observationCases: CasesOf<typeof observationFollower> = {
  initiative: {
    async abandoned(stage) {
      await observe(stage)
      await stage.abandon()
      expect(await statuses(stage)).toEqual(['ended'])
    },
    async resolved(stage) {
      await observe(stage)
      await stage.resolve()
      expect(await statuses(stage)).toEqual(['active'])
    },
    async reopened(stage) {
      await observe(stage)
      await stage.reopen()
      expect(await statuses(stage)).toEqual(['ended'])
    },
  },
}
