// What a post earned a day and a week after it was published, kept as it was then.
import { DAY_MS } from '@quorvane/operating-contracts'
import type { Services } from '../context.ts'
import type { ZernioAccess } from '../integrations/zernio/ask-zernio.ts'
import { type AccountNumbers, readPostNumbers } from '../integrations/zernio/results.ts'
import { fromNow } from '../store/from-now.ts'
import { noteAnalytics } from './analytics-plan.ts'
import { ageInDays, nextReading, READING_DAYS } from './network-post.ts'
import { deliveriesOf, type PostRow } from './post.ts'

export const NUMBERS_AGAIN_MS = 60 * 60 * 1000
/** Numbers that come later than this would no longer be those of the day. */
const PATIENCE_DAYS = 3

export async function readNumbers({ store }: Services, row: PostRow, access: ZernioAccess) {
  const published = deliveriesOf(row).filter(({ publishedAt }) => publishedAt)
  const numbers = await readPostNumbers(access, row.network_post_id!)
  const isLacking = numbers === 'not in plan'
  store.write(touch => {
    noteAnalytics(store, touch, row.workspace_id, { isLacking })
    let isWaiting = false
    for (const { accountId, publishedAt } of published) {
      const age = ageInDays(publishedAt!, store.now().toISOString())
      const day = READING_DAYS.findLast(one => one <= age)
      if (!day) continue
      const found = typeof numbers === 'string' ? [] : metricsFor(numbers, accountId)
      if (!found.length && age < day + PATIENCE_DAYS) {
        isWaiting = true
        continue
      }
      const isNew = store.run(
        `INSERT INTO post_readings (post_id, account_id, day, workspace_id, captured_at, metrics)
         VALUES (?, ?, ?, ?, ?, ?) ON CONFLICT DO NOTHING`,
        row.id,
        accountId,
        day,
        row.workspace_id,
        store.now().toISOString(),
        JSON.stringify(found),
      )
      if (isNew) touch({ workspaceId: row.workspace_id, entity: 'social', id: row.id })
    }
    const again = fromNow(store, isLacking ? DAY_MS : NUMBERS_AGAIN_MS)
    const next = [isWaiting ? again : null, nextReading(published, store.now().toISOString())]
    const [soonest = null] = next.filter(at => at !== null).sort()
    store.run('UPDATE social_posts SET look_at = ? WHERE id = ?', soonest, row.id)
  })
}

const metricsFor = (numbers: AccountNumbers[], accountId: string) =>
  numbers.find(one => one.accountId === accountId)?.metrics.filter(({ status }) => status === 'available') ??
  []
