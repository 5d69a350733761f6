/*
 * Tests the `desktop` object against a fake runtime, with no window or main process. setUp records
 * calls through mocks and keeps push listeners by channel, so a test can act as the page through
 * `desktop` and as the main process through `push`. The tests cover how calls become channel
 * names, which arguments are refused, and how subscriptions end.
 */
import type { BridgeRuntime } from '@shared/bridge-runtime.ts'
import { expect, test, vi } from 'vitest'
import { createDesktopBridge } from './desktop-object.ts'

function setUp(args: string[] = []) {
  const listeners = new Map<string, Set<(payload: unknown) => void>>()
  const runtime = {
    platform: 'darwin',
    arguments: args,
    // Returns addresses unchanged, so the expectations can name the custom schemes directly.
    pageAddress: (url: string) => url,
    invoke: vi.fn(async (..._args: unknown[]): Promise<unknown> => 'answer'),
    send: vi.fn(),
    onPush(channel, listener) {
      // A new function for each subscription: the Set would otherwise merge equal listeners, and
      // one stop would end both.
      const own = (payload: unknown) => listener(payload)
      listeners.set(channel, (listeners.get(channel) ?? new Set()).add(own))
      return () => void listeners.get(channel)?.delete(own)
    },
    expose: () => {},
  } satisfies BridgeRuntime
  const push = (channel: string, payload: unknown) => {
    for (const listener of listeners.get(channel) ?? []) listener(payload)
  }
  return { desktop: createDesktopBridge(runtime), runtime, push }
}

test('calls, messages and addresses', async () => {
  // The leading 'x' shows that the origin is found by its prefix, not by its position.
  const { desktop, runtime } = setUp(['x', '--quorvane-api-origin=https://api.example'])
  expect(await desktop.auth.verifyOtp('a@b.c', '012345')).toBe('answer')
  expect(runtime.invoke).toHaveBeenCalledWith('auth:verifyOtp', 'a@b.c', '012345')
  desktop.setTheme('dark')
  expect(runtime.send).toHaveBeenCalledWith('app:setTheme', 'dark')
  expect([desktop.platform, desktop.apiOrigin, desktop.apiBase]).toEqual([
    'darwin',
    'https://api.example',
    'quorvane-app://app/api',
  ])
  // Without the argument, the development origin stands in.
  expect(setUp().desktop.apiOrigin).toBe('http://127.0.0.1:3200')
  expect(desktop.canvasFrameHost('set-a1')).toBe('quorvane-studio://set-a1/.quorvane/canvas-frame.html')
})

test('a refused argument throws at once and reaches nobody', () => {
  const { desktop, runtime } = setUp()
  // Refused for its capital letter; 'one' below lacks the `set-` prefix.
  expect(() => desktop.canvasFrameHost('set-A')).toThrow('Invalid project id')
  expect(() => desktop.studio.prepareBuildHandoff('one', 1)).toThrow('Invalid project id')
  expect(() => desktop.studio.snapshot(' ')).toThrow('Select a workspace first')
  expect(() => desktop.studio.createProject('New', '')).toThrow('Select a workspace first')
  // A missing scope counts as refused too, even in third place.
  expect(() => desktop.studio.resolvePromotion('p', true, undefined as never)).toThrow(
    'Select a workspace first',
  )
  expect(runtime.invoke).not.toHaveBeenCalled()
})

test('each subscription ends alone', () => {
  const { desktop, push } = setUp()
  const heard: string[] = []
  const listener = () => heard.push('heard')
  const stop = desktop.auth.onChanged(listener)
  desktop.auth.onChanged(listener)
  push('auth:onChanged', null)
  stop()
  push('auth:onChanged', null)
  // Two calls from the first push, one from the second after a single stop: 2 + 1 = 3.
  expect(heard).toHaveLength(3)
})
