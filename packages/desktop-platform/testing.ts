// A small application for the tests and benchmarks of this package.
import { once } from 'node:events'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { type AddressInfo, createServer } from 'node:net'
import os from 'node:os'
import path from 'node:path'
import type { ChromiumPlatform, ChromiumPlatformOptions } from './chromium-platform.ts'
import { createChromiumPlatform } from './chromium-platform.ts'
import type { DesktopWindow, SchemeRequest } from './platform.ts'

const privileges = { standard: true, secure: true, fetch: true, cors: true, stream: true }

export const html = (body: string, headers: Record<string, string> = {}) =>
  new Response(`<!doctype html><title>Test</title><link rel="icon" href="data:,">${body}`, {
    headers: { 'content-type': 'text/html', ...headers },
  })

export async function freePort(): Promise<number> {
  const server = createServer().listen(0, '127.0.0.1')
  await once(server, 'listening')
  const { port } = server.address() as AddressInfo
  server.close()
  return port
}

export interface TestApplication {
  platform: ChromiumPlatform
  folder: string
  window(bridgeScript?: string): DesktopWindow
  close(): Promise<void>
}

/** Serves `app` at quorvane-app://app and `studio` at quorvane-studio://. */
export async function openTestApplication(
  handlers: Record<'app' | 'studio', (request: SchemeRequest) => Promise<Response> | Response>,
  options: Partial<ChromiumPlatformOptions> = {},
): Promise<TestApplication> {
  process.env.QUORVANE_HEADLESS ??= '1'
  const folder = mkdtempSync(path.join(os.tmpdir(), 'quorvane-platform-'))
  const platform = createChromiumPlatform({
    packaged: false,
    version: '1.2.3',
    name: 'Quorvane Test',
    argv: [],
    ground: { light: '#f3f1ec', dark: '#1a1816' },
    hasWindow: true,
    updates: () => ({
      supported: false,
      check: async () => ({ available: false }),
      download: async () => {},
      quitAndInstall() {},
    }),
    ...options,
  })
  platform.app.paths.userData = folder
  platform.schemes.registerPrivileged([
    { scheme: 'quorvane-studio', ...privileges },
    { scheme: 'quorvane-app', ...privileges },
  ])
  await platform.app.whenReady()
  await platform.schemes.handle('quorvane-app', async request => handlers.app(request))
  await platform.schemes.handle('quorvane-studio', async request => handlers.studio(request))
  return {
    platform,
    folder,
    window(bridgeScript = '') {
      const file = path.join(folder, 'bridge.js')
      writeFileSync(file, bridgeScript)
      return platform.windows.create({
        width: 1200,
        height: 800,
        minWidth: 900,
        minHeight: 600,
        background: '#f3f1ec',
        titleBar: { kind: 'overlay', overlay: { color: '#f3f1ec', symbolColor: '#675f57', height: 58 } },
        bridgeScript: file,
        arguments: ['--quorvane-api-origin=http://127.0.0.1:3200'],
      })
    },
    async close() {
      await platform.close()
      rmSync(folder, { recursive: true, force: true, maxRetries: 5 })
    },
  }
}
