import { expect } from 'vitest'
import type { designFollower } from '../../designs/follower.ts'
import type { CasesOf, Stage } from './stage.ts'

const request = ({ use }: Stage, title: string) =>
  use<{ jobId: string }>('request_design', { title, prompt: 'Calm' })

const statuses = async ({ mission }: Stage) =>
  (await mission()).links.flatMap(({ kind, metadata }) =>
    kind === 'design_request' ? [metadata.status] : [],
  )

/** One is delivered and waits for the founder's look, the next is being drawn. */
async function draw(stage: Stage) {
  await stage.agent.designs((await request(stage, 'Sign')).jobId, 'set-1', 'Calm')
  await stage.agent.begins((await request(stage, 'Map')).jobId)
}

export const designCases: CasesOf<typeof designFollower> = {
  initiative: {
    async abandoned(stage) {
      await draw(stage)
      await stage.abandon()
      expect((await statuses(stage)).toSorted()).toEqual(['failed', 'review'])
    },
    async resolved(stage) {
      await draw(stage)
      await stage.resolve()
      expect((await statuses(stage)).toSorted()).toEqual(['failed', 'review'])
    },
    async reopened(stage) {
      await stage.agent.designs((await request(stage, 'Sign')).jobId, 'set-1', 'Calm')
      const { founder, workspace, workspaceSlug } = stage
      const toReview = async () =>
        (await founder.listDecisionQueue({ workspaceSlug })).filter(row => row.kind === 'design').length
      await stage.abandon()
      expect(await toReview()).toBe(0)
      expect(await founder.listNotifications({ workspaceId: workspace.id })).toMatchObject({ unreadCount: 0 })
      await founder.steerMission({ sessionId: stage.missionId, content: 'Go on' })
      expect(await toReview()).toBe(1)
    },
  },
}
