import { waitingCuts } from '../productions/cut-queue.ts'
import type { Store } from '../store/store.ts'
import { waitingDesigns } from './design-queue.ts'
import type { RunnerOffer } from './records.ts'

export interface DesktopWork {
  owner_id: string
  /** What a device must be able to do for it. */
  needs: 'studio' | 'video'
  offer: RunnerOffer
}

/**
 * What waits for the founder's desktop, as long as it takes; its screens say so. `where` narrows the work (d) and its
 * workspaces (w).
 */
export const waitingForDesktop = (store: Store, where: string, ...values: string[]): DesktopWork[] => [
  ...waitingDesigns(store, where, ...values).map(
    ({ id, owner_id, slug }): DesktopWork => ({
      owner_id,
      needs: 'studio',
      offer: { kind: 'design', executionId: id, workspaceSlug: slug, jobId: id },
    }),
  ),
  ...waitingCuts(store, where, ...values).map(
    ({ id, owner_id, slug }): DesktopWork => ({
      owner_id,
      needs: 'video',
      offer: { kind: 'cut', executionId: id, workspaceSlug: slug },
    }),
  ),
]
