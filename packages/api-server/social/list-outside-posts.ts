import { DAY_MS } from '@quorvane/operating-contracts'
import { readOutsidePosts } from '../integrations/zernio/results.ts'
import type { Means } from '../means.ts'
import { Refusal } from '../refusal.ts'
import { keepAnswer, lastAnswer } from '../store/last-answer.ts'
import { inWorkspace } from '../trpc.ts'
import { noteAnalytics } from './analytics-plan.ts'
import { publishingOf, requirePublishing } from './publishing.ts'
import type { OutsidePost } from './records.ts'

const DAYS = 90

/** Posts on the chosen accounts that weren't made here, with their numbers at this moment. */
export const listOutsidePosts = inWorkspace.query(
  async ({ ctx }): Promise<{ outside: OutsidePost[]; outsideError: string | null }> => {
    const { store, workspace } = ctx
    let outsideError: string | null = null
    if (publishingOf(store, workspace.id))
      try {
        const outside = await read(ctx, workspace.id)
        store.write(touch => {
          keepAnswer(store, workspace.id, 'outside posts', outside)
          noteAnalytics(store, touch, workspace.id, { isLacking: false })
        })
      } catch (cause) {
        if (!(cause instanceof Refusal)) throw cause
        outsideError = cause.message
      }
    return { outside: lastAnswer<OutsidePost[]>(store, workspace.id, 'outside posts') ?? [], outsideError }
  },
)

async function read(services: Means, workspaceId: string): Promise<OutsidePost[]> {
  const now = services.store.now()
  const { access, profileId, accounts, selectedIds } = requirePublishing(services, workspaceId)
  const since = new Date(now.getTime() - DAYS * DAY_MS).toISOString()
  const found = await readOutsidePosts(access, { profileId, since, now: now.toISOString() })
  return found
    .filter(({ accountId }) => selectedIds.includes(accountId))
    .map(({ accountId, accountLabel, ...post }) => ({
      ...post,
      accountLabel: accounts.find(({ id }) => id === accountId)?.label ?? accountLabel,
    }))
}
