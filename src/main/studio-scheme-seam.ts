/*
 * Answers each request on the workspace scheme with a 403, whatever the store argument is, and
 * cancels frame navigations except those to exactly about:blank or about:srcdoc.
 */
import type { NavigationAttempt, SchemePrivileges, UrlSchemes } from '@quorvane/desktop-platform'

export const WORKSPACE_PROTOCOL_REGISTRATION: SchemePrivileges = {
  scheme: 'quorvane-studio',
  standard: true,
  secure: true,
  fetch: true,
  cors: true,
  stream: true,
}
export const registerWorkspaceProtocol = (schemes: UrlSchemes, _storeFor: unknown) =>
  schemes.handle('quorvane-studio', async () => new Response('Blocked', { status: 403 }))

export function guardWorkspaceFrameNavigation(attempt: NavigationAttempt) {
  if (!/^about:(blank|srcdoc)$/.test(attempt.url)) attempt.cancel()
}
