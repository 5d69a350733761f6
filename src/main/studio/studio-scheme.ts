// quorvane-studio:// serves the canvas: each project's loader page and the files of its working tree.
import type { NavigationAttempt, UrlSchemes } from '@quorvane/desktop-platform'
import {
  responseForCanvasFrame,
  responseForWorkspaceAsset,
  WORKSPACE_PROTOCOL_SCHEME,
  type WorkspaceStore,
  withoutQuery,
  workspaceSetIdFromUrl,
} from '@quorvane/studio'
import { CANVAS_FRAME_PATH } from '@shared/canvas-frame.ts'
import { blocked } from '../transport/refusals.ts'

/** Finds the store that holds a project, and fails for one that the account can't reach. */
type StoreFor = (setId: string) => WorkspaceStore

function answer(url: string, storeFor: StoreFor): Response {
  try {
    const setId = workspaceSetIdFromUrl(url)
    if (!setId) return blocked()
    if (new URL(url).pathname === CANVAS_FRAME_PATH) return responseForCanvasFrame(setId)
    return responseForWorkspaceAsset(withoutQuery(url), storeFor(setId))
  } catch {
    return blocked()
  }
}

export const registerWorkspaceProtocol = (schemes: UrlSchemes, storeFor: StoreFor): Promise<void> =>
  schemes.handle(WORKSPACE_PROTOCOL_SCHEME, async ({ url }) => answer(url, storeFor))

/** A studio document moves its frames within its own project; the application may point a frame at any. */
export function isWorkspaceFrameNavigationAllowed(url: string, initiatorUrl: string | null): boolean {
  if (url === 'about:blank' || url === 'about:srcdoc') return true
  const target = workspaceSetIdFromUrl(url)
  if (!target) return false
  if (!initiatorUrl) return true
  if (!URL.canParse(initiatorUrl)) return false
  return (
    new URL(initiatorUrl).protocol !== `${WORKSPACE_PROTOCOL_SCHEME}:` ||
    workspaceSetIdFromUrl(initiatorUrl) === target
  )
}

/**
 * For every sub-frame navigation of the main window. A page that reloads itself at the address that it was given, or
 * leaves for a file that isn't there, stays as it is: the founder would read the refusal in its place.
 */
export function guardWorkspaceFrameNavigation(attempt: NavigationAttempt, storeFor: StoreFor): void {
  const { url, initiator } = attempt
  const leadsNowhere = () => !url.startsWith('about:') && !answer(url, storeFor).ok
  if (!isWorkspaceFrameNavigationAllowed(url, initiator) || leadsNowhere()) attempt.cancel()
}
