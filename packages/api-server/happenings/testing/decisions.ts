import { expect } from 'vitest'
import type { decisionFollower } from '../../decisions/follower.ts'
import type { CasesOf, Stage } from './stage.ts'

/** A Build of its own, and a rule for all later work. */
async function propose({ use, taskId }: Stage) {
  await use('propose_build', { taskId })
  await use('propose_rule_change', {
    slug: 'planning-rules',
    archive: true,
    reason: 'Days were too many.',
  })
}
const types = async ({ waiting }: Stage) => (await waiting()).map(({ type }) => type)

export const decisionCases: CasesOf<typeof decisionFollower> = {
  initiative: {
    async abandoned(stage) {
      await propose(stage)
      await stage.abandon()
      expect(await types(stage)).toEqual(['update_operating_document'])
    },
    async resolved(stage) {
      await propose(stage)
      await stage.resolve()
      expect(await types(stage)).toEqual(['update_operating_document'])
    },
    async reopened(stage) {
      await propose(stage)
      await stage.reopen()
      expect(await types(stage)).toEqual(['update_operating_document'])
      const { run } = await stage.mission()
      const { turn } = await stage.founder.claimRunnerWork({ executionId: run!.id, deviceId: 'sample' })
      const told = turn!.messages.map(({ content }) => content)
      expect(told).toContainEqual(
        expect.stringMatching(/^Rejected: a Build “.+” \(proposal .+\)\. The initiative was closed\.$/),
      )
    },
  },
  discussion: {
    async closed(stage) {
      await propose(stage)
      await stage.archive(await stage.discuss())
      expect(await types(stage)).toEqual(['start_build', 'update_operating_document'])
    },
  },
}
