/*
 * Turns the BRIDGE table into the object the page calls. Each entry becomes a function on the
 * channel `group:name`, and its kind decides whether that function invokes, sends or subscribes.
 * Arguments of invoke entries are checked in the page's own call, before the runtime hears of
 * them.
 */
import { API_ORIGIN_ARGUMENT, APP_ORIGIN, DEVELOPMENT_API_ORIGIN } from '@shared/addresses.ts'
import { type ArgumentCheck, BRIDGE, type DesktopBridge } from '@shared/bridge.ts'
import type { BridgeRuntime } from '@shared/bridge-runtime.ts'
import { CANVAS_FRAME_PATH } from '@shared/canvas-frame.ts'

/** Builds the object `desktop` from the channel table: one function for each entry. */
export function createDesktopBridge(runtime: BridgeRuntime): DesktopBridge {
  const groups: Record<string, Record<string, unknown>> = {}
  for (const [group, members] of Object.entries(BRIDGE)) {
    groups[group] = {}
    for (const [name, entry] of Object.entries(members)) {
      groups[group][name] = member(runtime, `${group}:${name}`, entry)
    }
  }
  // Members of the `app` group land on the object itself: `app:setTheme` is called as
  // desktop.setTheme, while `auth:verifyOtp` stays desktop.auth.verifyOtp.
  const { app, ...named } = groups
  const origin = runtime.arguments.find(argument => argument.startsWith(API_ORIGIN_ARGUMENT))

  return {
    ...named,
    ...app,
    platform: runtime.platform,
    apiOrigin: origin?.slice(API_ORIGIN_ARGUMENT.length) ?? DEVELOPMENT_API_ORIGIN,
    apiBase: runtime.pageAddress(`${APP_ORIGIN}/api`),
    // Built by hand, since it only forms an address and needs no channel; the id becomes the host,
    // so it is checked first.
    canvasFrameHost(projectId: string) {
      check('project', projectId)
      return runtime.pageAddress(`quorvane-studio://${projectId}${CANVAS_FRAME_PATH}`)
    },
  } as DesktopBridge
}

type TableEntry = { kind: 'invoke'; checks: readonly ArgumentCheck[] } | { kind: 'send' } | { kind: 'push' }

function member(runtime: BridgeRuntime, channel: string, entry: TableEntry) {
  switch (entry.kind) {
    case 'invoke':
      // Not an async function: a refused argument throws from the call itself.
      return (...args: unknown[]) => {
        // Checks pair with arguments by position; a missing argument arrives as undefined and is
        // refused.
        entry.checks.forEach((kind, position) => {
          check(kind, args[position])
        })
        return runtime.invoke(channel, ...args)
      }
    case 'send':
      return (...args: unknown[]) => runtime.send(channel, ...args)
    case 'push':
      // The fresh closure keeps two subscriptions of one callback distinct; the returned function
      // ends just this one.
      return (callback: (payload: unknown) => void) => runtime.onPush(channel, payload => callback(payload))
  }
}

function check(kind: ArgumentCheck, value: unknown) {
  // 'set-a1' passes; 'set-A' and 'set-' don't.
  if (kind === 'project' && !(typeof value === 'string' && /^set-[a-z0-9-]+$/.test(value))) {
    throw new Error('Invalid project id')
  }
  if (kind === 'scope' && !(typeof value === 'string' && value.trim())) {
    throw new Error('Select a workspace first')
  }
}
