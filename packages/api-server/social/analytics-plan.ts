// Not every plan at the publishing service has numbers. Results says so, rather than look as if posts earned nothing.
import { keepAnswer, lastAnswer } from '../store/last-answer.ts'
import type { Store, Touch } from '../store/store.ts'
import { publishingOf } from './publishing.ts'

const lacksAnalytics = (store: Store, workspaceId: string) =>
  lastAnswer<boolean>(store, workspaceId, 'lacks analytics') ?? false

/** What the last question for numbers showed. */
export function noteAnalytics(
  store: Store,
  touch: Touch,
  workspaceId: string,
  { isLacking }: { isLacking: boolean },
) {
  if (isLacking === lacksAnalytics(store, workspaceId)) return
  keepAnswer(store, workspaceId, 'lacks analytics', isLacking)
  touch({ workspaceId, entity: 'social' })
}

export const whyNoNumbers = (store: Store, workspaceId: string): string | null =>
  publishingOf(store, workspaceId) && lacksAnalytics(store, workspaceId)
    ? 'Your Zernio plan has no analytics, so no numbers come in for your posts. Add them on Zernio’s billing page.'
    : null
