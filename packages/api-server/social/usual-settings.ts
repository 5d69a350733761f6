import { defaultPostSettings, type PostSettings } from '@quorvane/operating-contracts'
import { isGeneratedFilm } from '../creative/generated-film.ts'
import type { Store } from '../store/store.ts'
import { accountsState } from './social-accounts.ts'

/** How a post that the founder didn't write is set on an account: networks that ask for it hear that a model made the film. */
export function usualSettings(store: Store, workspaceId: string, media: readonly { mediaId: string }[]) {
  const { accounts } = accountsState(store, workspaceId)
  const isAiGenerated = media.some(({ mediaId }) => isGeneratedFilm(store, workspaceId, mediaId))
  return (accountId: string): PostSettings => {
    const account = accounts.find(({ id }) => id === accountId)
    const settings = account ? defaultPostSettings(account) : {}
    return 'isAiGenerated' in settings ? { ...settings, isAiGenerated } : settings
  }
}
