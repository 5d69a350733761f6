/*
 * Lets two worker processes commit to the same store at once, each trying again after a conflict,
 * then checks the history they leave.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { listWorkspaceCheckpoints } from '../checkpoints/reads.ts'
import { WorkspaceStore } from '../store/workspace-store.ts'
import { Harness } from './harness.ts'
import { leftovers } from './scenarios.ts'

const harness = new Harness()
beforeAll(() => harness.start())
afterAll(() => harness.stop())

test('two processes make 1,000 commits in turn: none is lost and no lock is left', async () => {
  const root = harness.copy()
  await Promise.all(['Ada', 'Grace'].map(name => harness.ask('commitInTurns', root, 500, name)))
  const store = new WorkspaceStore(root)
  const set = store.listSets().find(({ name }) => name === 'Shop')
  const checkpoints = listWorkspaceCheckpoints(store, set!.id)
  // The prepared project brings 2 checkpoints and the workers add 2 × 500, so the numbers run from
  // 1 to 1,002 without a gap.
  expect(checkpoints.map(({ n }) => n)).toEqual(Array.from({ length: 1002 }, (_, index) => index + 1))
  expect(new Set(checkpoints.map(({ instruction }) => instruction)).size).toBe(1002)
  expect(set!.headCheckpoint).toBe(1002)
  expect(leftovers(store)).toEqual([])
})
