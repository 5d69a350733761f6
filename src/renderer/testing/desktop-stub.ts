import { BRIDGE, type DesktopBridge } from '@shared/bridge.ts'
import type { PublicSession } from '@shared/session.ts'

export const FOUNDER: PublicSession = {
  user: { id: 'account-1', email: 'ada@example.com', name: 'Ada Love' },
  session: { expiresAt: '2030-01-01T00:00:00.000Z' },
}

type Overrides = {
  [Group in keyof DesktopBridge]?: DesktopBridge[Group] extends object
    ? Partial<DesktopBridge[Group]>
    : DesktopBridge[Group]
}

/**
 * Puts a bridge on the window, made from the channel table: nobody answers an `invoke` that the test did not
 * give, and `push` plays the main process. Ada is signed in unless the test says otherwise.
 */
export function stubDesktop(overrides: Overrides = {}) {
  const listeners = new Map<string, Set<(payload: unknown) => void>>()
  const member = (channel: string, kind: string) => {
    if (kind === 'invoke')
      return async () => Promise.reject(new Error(`Nobody answers ${channel} in this test`))
    if (kind === 'send') return () => {}
    const heard = new Set<(payload: unknown) => void>()
    listeners.set(channel, heard)
    return (listener: (payload: unknown) => void) => {
      heard.add(listener)
      return () => heard.delete(listener)
    }
  }
  const groups: Record<string, object> = {}
  for (const [group, channels] of Object.entries(BRIDGE))
    groups[group] = Object.fromEntries(
      Object.entries(channels).map(([name, { kind }]) => [name, member(`${group}:${name}`, kind)]),
    )
  groups.auth = { ...groups.auth, getSession: async () => FOUNDER }
  const { app, ...rest } = groups
  const bridge = {
    platform: 'linux',
    apiOrigin: 'https://api.example.com',
    apiBase: 'quorvane-app://app/api',
    canvasFrameHost: (projectId: string) => `quorvane-studio://${projectId}/`,
    ...rest,
    ...app,
  } as Record<string, unknown>
  for (const [name, value] of Object.entries(overrides))
    bridge[name] = typeof value === 'object' ? { ...(bridge[name] as object), ...value } : value
  window.desktop = bridge as unknown as DesktopBridge
  return {
    push(channel: string, payload: unknown) {
      for (const listener of listeners.get(channel) ?? []) listener(payload)
    },
  }
}
