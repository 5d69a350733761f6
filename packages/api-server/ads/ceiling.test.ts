import { afterAll, beforeAll, expect, it } from 'vitest'
import { type FounderAtWork, founderAtWork } from '../testing/founder-at-work.ts'

let at: FounderAtWork
beforeAll(async () => {
  at = await founderAtWork()
})
afterAll(() => at.close())

it('keeps one ceiling a company, and refuses one that was set on an old one', async () => {
  const own = { workspaceSlug: at.workspaceSlug }
  const set = (amountCents: number, expectedRevision: number, currency = 'EUR') =>
    at.founder.setAdCeiling({ ...own, input: { amountCents, currency, expectedRevision } })
  expect(await at.founder.getAdCeiling(own)).toMatchObject({ ceilingCents: 0, leftCents: 0, revision: 0 })
  await set(30_000, 0)
  await expect(set(90_000, 0)).rejects.toThrow('This changed since you opened it.')
  await expect(set(90_000, 1, 'euro')).rejects.toThrow()
  expect(await at.founder.getAdCeiling(own)).toEqual({
    currency: 'EUR',
    ceilingCents: 30_000,
    spentCents: 0,
    committedCents: 0,
    leftCents: 30_000,
    revision: 1,
  })
})
