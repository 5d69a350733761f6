import type { Services } from './context.ts'
import type { Store } from './store/store.ts'

type Read = (services: Services, isStopped: () => boolean) => Promise<void>

/** Clocks and the morning's first runs read the same at once: whoever comes second waits for the reading under way. */
export function readTogether(read: Read) {
  const underWay = new WeakMap<Store, Promise<void>>()
  return (services: Services, isStopped = () => false): Promise<void> => {
    const { store } = services
    const reading = underWay.get(store) ?? read(services, isStopped).finally(() => underWay.delete(store))
    underWay.set(store, reading)
    return reading
  }
}
