import { expect } from 'vitest'
import type { turnFollower } from '../../turns/follower.ts'
import type { CasesOf, Stage } from './stage.ts'

const runOf = async ({ mission }: Stage, sessionId: string) => (await mission(sessionId)).run?.status

export const turnCases: CasesOf<typeof turnFollower> = {
  initiative: {
    async abandoned(stage) {
      await stage.abandon()
      expect(await runOf(stage, stage.missionId)).toBe('Stopped')
    },
    async resolved(stage) {
      await stage.resolve()
      expect(await runOf(stage, stage.missionId)).toBe('Stopped')
    },
    async reopened(stage) {
      await stage.reopen()
      expect(await runOf(stage, stage.missionId)).toBe('Queued')
    },
  },
  discussion: {
    async closed(stage) {
      const sessionId = await stage.discuss()
      await stage.archive(sessionId)
      expect(await runOf(stage, sessionId)).toBe('Stopped')
    },
  },
  build: {
    async accepted(stage) {
      const sessionId = await stage.build()
      await stage.founder.updateBuildSession({ sessionId, completed: true })
      expect(await runOf(stage, sessionId)).toBe('Stopped')
    },
    async cancelled(stage) {
      const sessionId = await stage.build()
      await stage.abandon()
      expect(await runOf(stage, sessionId)).toBe('Stopped')
    },
    async reopened(stage) {
      const sessionId = await stage.build()
      await stage.founder.updateBuildSession({ sessionId, completed: true })
      await stage.founder.updateBuildSession({ sessionId, completed: false })
      expect(await runOf(stage, sessionId)).toBe('Stopped')
    },
  },
}
