// Files that wait for a message stay with the place that it is written to, as its words do: the founder may look
// elsewhere first, or a message still be on its way when they come back.
import { useMemo, useSyncExternalStore } from 'react'
import { useOwnKey } from '../../data/drafts/own-drafts.ts'
import { sharedState } from '../../lib/shared-state.ts'
import { windowId } from '../../lib/window-id.ts'
import { keepFiles, readKeptFiles } from './kept-files.ts'
import type { StagedAttachment } from './stage-files.ts'

const NONE: readonly StagedAttachment[] = []
const places = sharedState<ReadonlyMap<string, readonly StagedAttachment[]>>(new Map())

function filesAt(key: string) {
  const current = () => places.get().get(key) ?? NONE
  const write = (shots: readonly StagedAttachment[]) => places.set(new Map(places.get()).set(key, shots))
  return {
    key,
    current,
    change(shots: readonly StagedAttachment[]) {
      for (const { url } of current().filter(shot => !shots.includes(shot))) URL.revokeObjectURL(url)
      write(shots)
      keepFiles(
        key,
        shots.map(({ file }) => file),
      )
    },
    /** What was kept over a reload, for the first who asks. */
    async kept(): Promise<File[]> {
      if (places.get().has(key)) return []
      write(NONE)
      return readKeptFiles(key)
    },
  }
}

/** Two windows on one conversation have files of their own. Without a place they belong to one composer alone. */
export function useStagedFiles(place: string | null) {
  const key = useOwnKey('qv:files')(place)
  const files = useMemo(() => filesAt(`${windowId()} ${key ?? crypto.randomUUID()}`), [key])
  return { files, shots: useSyncExternalStore(places.subscribe, files.current) }
}
