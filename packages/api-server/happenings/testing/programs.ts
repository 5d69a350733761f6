import { expect } from 'vitest'
import type { programFollower } from '../../programs/follower.ts'
import type { CasesOf, Stage } from './stage.ts'

/** At work, as it would be with a connected account. */
async function program({ founder, services: { store }, workspaceSlug, missionId }: Stage) {
  const criteria = [{ id: 'main-message', description: 'A berth is seen.', blocking: true }]
  const format = { title: 'Walkthrough', structure: 'Problem first.', referenceMediaIds: [], tags: [] }
  const { id: formatId } = await founder.saveContentFormat({
    workspaceSlug,
    document: { ...format, brandDirection: '', criteria },
  })
  const { id } = await founder.saveContentProgram({
    workspaceSlug,
    document: {
      missionId,
      title: 'Weekly',
      audience: 'Boaters',
      offer: 'Book a berth.',
      objective: 'Bookings',
      formatIds: [formatId],
      topics: ['Depth'],
      destinations: [],
      cronExpression: '0 9 * * 1',
      measurementQuestion: 'Do they watch?',
    },
  })
  store.write(() => store.run(`UPDATE content_programs SET state = 'active' WHERE id = ?`, id))
}
const state = async ({ founder, workspaceSlug }: Stage) =>
  (await founder.listContentPrograms({ workspaceSlug }))[0]!.document.state

export const programCases: CasesOf<typeof programFollower> = {
  initiative: {
    async abandoned(stage) {
      await program(stage)
      await stage.abandon()
      expect(await state(stage)).toBe('paused')
    },
    async resolved(stage) {
      await program(stage)
      await stage.resolve()
      expect(await state(stage)).toBe('active')
    },
    async reopened(stage) {
      await program(stage)
      await stage.reopen()
      expect(await state(stage)).toBe('paused')
    },
  },
}
