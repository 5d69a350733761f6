// Unsaved edits of one video project. They outlive the editor, and the desktop application.
import type { VideoDocument } from '@quorvane/operating-contracts'
import { accountDraftKey } from '../../../lib/draft-key.ts'
import { readStored, writeStored } from '../../../lib/stored.ts'

export const draftKey = (accountId: string, workspaceId: string, projectId: string) =>
  accountDraftKey('qv-video-draft', accountId, workspaceId, projectId)

/** Null when there is none that can be used. What an older draft lacks comes from the saved document. */
export function readDraft(key: string, saved: VideoDocument): VideoDocument | null {
  try {
    const draft = JSON.parse(readStored(key, 'window') ?? 'null')
    const isUsable =
      draft?.version === 1 &&
      Number.isInteger(draft.revision) &&
      Array.isArray(draft.scenes) &&
      typeof draft.title === 'string'
    return isUsable ? { ...saved, ...draft } : null
  } catch {
    return null
  }
}

/** False when the window can't keep it. */
export const storeDraft = (key: string, draft: VideoDocument | null) =>
  writeStored(key, draft && JSON.stringify(draft), 'window')
