import { accountDraftKey } from '../lib/draft-key.ts'
import { openDraft } from './drafts/draft.ts'
import { ownDrafts, useOwnDraft } from './drafts/own-drafts.ts'

/** What the intake's agent may read, as far as the founder has said; folders only once they changed. */
interface Sources {
  website?: string
  folders?: string[]
}
const drafts = ownDrafts<Sources>('qv:setup-sources')
const ID = 'sources'

export const useSourcesDraft = () => useOwnDraft(drafts, ID)

/** A company that was made from its website isn't asked for it again. */
export const rememberWebsite = (accountId: string, workspaceId: string, website: string) =>
  openDraft(drafts, accountDraftKey(drafts.name, accountId, workspaceId, ID)).write({ website })
