import type { Store } from './store.ts'

/** The time so many milliseconds after now, or before it, as records keep it. */
export const fromNow = (store: Pick<Store, 'now'>, ms: number) =>
  new Date(store.now().getTime() + ms).toISOString()
