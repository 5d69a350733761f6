// Who is signed in, what is kept for them, and what the gate asks before it lets a page do anything.
import path from 'node:path'
import { createDeepSeekCredentials, registerModelKeyIpc } from '../auth/model-keys.ts'
import { createDesktopAuthService, type DesktopAuthService } from '../auth/sign-in.ts'
import { createWorkspaceCatalog, type WorkspaceCatalog } from '../security/workspace-catalog.ts'
import { modelKeyFile, modelKeyIdentity } from '../storage/kept-for.ts'
import { createProtectedTokenStore, type ProtectedTokenStore } from '../storage/protected-token-store.ts'
import type { DesktopStorageScope } from '../storage/storage-scope.ts'
import type { Launch } from './application.ts'

const accountOf = (auth: DesktopAuthService) => () => auth.snapshot()?.user.id ?? null

/** Without a window the server says anew at each start who is signed in, and the window's own sign-in stays. */
const NOTHING_KEPT: ProtectedTokenStore = { read: async () => null, write: async () => {} }

/** Starts with the saved sign-in, or signed out when there is none that can be read. */
export async function openSignIn(
  { apiFetch, apiOrigin, desktop, hasWindow, keptFor }: Launch,
  isAtWork: () => boolean,
): Promise<DesktopAuthService> {
  const file = path.join(desktop.app.paths.userData, 'desktop-auth.bin')
  const auth = createDesktopAuthService({
    apiOrigin,
    store: hasWindow
      ? createProtectedTokenStore(desktop.strings, file, keptFor.origin, keptFor.earlier)
      : NOTHING_KEPT,
    fetch: apiFetch,
    isAtWork,
  })
  await auth.initialize().catch(() => {
    console.warn('[desktop] Saved sign-in is unavailable; sign in again.')
  })
  return auth
}

export function openModelKeys({ desktop, fetch, gate, keptFor, runtime }: Launch, auth: DesktopAuthService) {
  const keys = createDeepSeekCredentials({
    accountId: accountOf(auth),
    store(account) {
      const file = modelKeyFile(desktop.app.paths.userData, keptFor.origin, account)
      return createProtectedTokenStore(desktop.strings, file, modelKeyIdentity(keptFor.origin, account), () =>
        keptFor.earlier().map(origin => modelKeyIdentity(origin, account)),
      )
    },
    request: fetch,
  })
  runtime.setDeepSeekKeyReader(keys.read)
  registerModelKeyIpc(gate, keys)
}

export function authorizeAccount(
  { apiFetch, gate, now, request }: Launch,
  auth: DesktopAuthService,
  scope: DesktopStorageScope,
): WorkspaceCatalog {
  const catalog = createWorkspaceCatalog({
    request,
    session: auth.snapshot,
    token: auth.getToken,
    fetch: apiFetch,
    scope,
    now,
  })
  gate.configureIpcAuthorization(catalog.refreshCatalog, accountOf(auth))
  return catalog
}
