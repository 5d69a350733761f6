import type { UpdateState, UpdateStatus } from '@shared/updates.ts'
import { useEffect, useState } from 'react'
import { desktopBridge } from '../lib/desktop.ts'

/** The desktop application's updates as they stand; null in a plain browser and until the first answer. */
export function useUpdateState(): (UpdateState & Partial<UpdateStatus>) | null {
  const [build, setBuild] = useState<UpdateStatus | null>(null)
  const [pushed, setPushed] = useState<UpdateState | null>(null)
  useEffect(() => {
    const updates = desktopBridge()?.updates
    if (!updates) return
    let mounted = true
    updates.status().then(
      status => mounted && setBuild(status),
      () => {},
    )
    const stop = updates.onChanged(setPushed)
    return () => {
      mounted = false
      stop()
    }
  }, [])
  // A pushed state is newer than the first answer, but doesn't name the running version.
  if (!pushed) return build
  return { version: build?.version, supported: build?.supported, ...pushed }
}
