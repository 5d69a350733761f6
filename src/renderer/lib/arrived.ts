import { type ComponentType, useLayoutEffect, useState } from 'react'

/**
 * A part of the interface that is still to be loaded when the application starts; none until it is there. Whatever
 * follows the fallback of a `Suspense` React holds back for 300 ms.
 */
export function useArrived(load: () => Promise<ComponentType>): ComponentType | null {
  const [Arrived, show] = useState<ComponentType | null>(null)
  useLayoutEffect(() => {
    void load().then(part => show(() => part))
  }, [load])
  return Arrived
}
