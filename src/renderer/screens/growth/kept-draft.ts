// The post that is being written stays on this device until it is proposed or thrown away: without a connected account
// it may have to wait for days.
import { useState } from 'react'
import { readStored, writeStored } from '../../lib/stored.ts'
import { EMPTY_DRAFT, type PostDraft } from './post-draft.ts'

interface Kept {
  version: 1
  draft: PostDraft
  /** The same for every try, so that an answer that got lost makes no second post. */
  requestKey: string
}

const fresh = (): Kept => ({ version: 1, draft: EMPTY_DRAFT, requestKey: crypto.randomUUID() })

function read(key: string): Kept {
  try {
    const kept = JSON.parse(readStored(key) ?? 'null') as Kept | null
    return kept?.version === 1 ? kept : fresh()
  } catch {
    return fresh()
  }
}

export function useKeptDraft(key: string) {
  const [kept, setKept] = useState(() => read(key))
  return {
    draft: kept.draft,
    requestKey: kept.requestKey,
    change(part: Partial<PostDraft>) {
      const next = { ...kept, draft: { ...kept.draft, ...part } }
      setKept(next)
      writeStored(key, JSON.stringify(next))
    },
    /** Proposed or thrown away. */
    forget: () => writeStored(key, null),
  }
}
