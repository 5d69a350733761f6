// Unsaved edits of one work item. They outlive the editor, and the desktop application.
import { emptyWorkDocument, type WorkDocument, workDocument } from '@quorvane/operating-contracts'
import { accountDraftKey } from '../../lib/draft-key.ts'
import { readStored, writeStored } from '../../lib/stored.ts'

export interface WorkDraft {
  /** What the edits start from. */
  from: WorkDocument
  edits: Partial<WorkDocument>
}

export interface DraftPlace {
  accountId: string
  workspaceId: string
  /** Null for work that was never saved: each kind, initiative and parent has a draft of its own. */
  recordId: string | null
  start: Pick<WorkDocument, 'kind' | 'missionId' | 'parentId'>
}

export function workDraftStorageKey({ accountId, workspaceId, recordId, start }: DraftPlace): string {
  const parts = [start.kind, start.missionId ?? 'standalone', start.parentId ?? 'root']
  const documentId = recordId ?? `new:${parts.map(encodeURIComponent).join(':')}`
  return accountDraftKey('qv:work-draft', accountId, workspaceId, documentId)
}

const LONGEST = 120_000
const EDITED = 'editedFields'

/** The whole document is kept, with the names of the fields that are the founder's. */
export function keepDraft(key: string, draft: WorkDraft | null) {
  const text = draft && JSON.stringify({ ...draft.from, ...draft.edits, [EDITED]: Object.keys(draft.edits) })
  writeStored(key, text, 'window')
}

export function storedDraft(key: string): WorkDraft | null {
  const text = readStored(key, 'window')
  if (!text || text.length > LONGEST) return null
  try {
    const stored = JSON.parse(text)
    if (stored.version !== 1 || typeof stored.title !== 'string') return null
    const { [EDITED]: edited, ...document } = stored
    const from = workDocument.parse({ ...emptyWorkDocument(), ...document })
    const names: string[] = Array.isArray(edited) ? edited : Object.keys(from)
    return { from, edits: Object.fromEntries(names.map(name => [name, from[name]])) }
  } catch {
    return null
  }
}
