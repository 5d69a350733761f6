import type { SchemePrivileges } from '@quorvane/desktop-platform'

const privileged = (scheme: string): SchemePrivileges => ({
  scheme,
  standard: true,
  secure: true,
  fetch: true,
  cors: true,
  stream: true,
})

// Apart from their handlers: they are registered before the platform is ready, when nothing else is loaded yet.
export const APP_PROTOCOL_REGISTRATION = privileged('quorvane-app')
export const WORKSPACE_PROTOCOL_REGISTRATION = privileged('quorvane-studio')
