import { existsSync } from 'node:fs'
import path from 'node:path'
import { fileURLToPath } from 'node:url'
import { DEVELOPMENT_API_ORIGIN } from '@shared/addresses.ts'
import { PRODUCTION_API_URL } from '../build-settings.ts'

const SMOKE_FOLDERS = '/private/tmp/quorvane-smoke-'

/** The API server of this build; only a development build lets its environment choose. */
export function chooseApiOrigin(isDev: boolean, configured: string | undefined): string {
  const address = new URL(isDev ? configured || DEVELOPMENT_API_ORIGIN : PRODUCTION_API_URL)
  return requireApiOrigin(address, isDev)
}

export function requireApiOrigin(address: URL, isDev: boolean): string {
  const { protocol, username, password, pathname, origin } = address
  const secure = protocol === 'https:' || (isDev && protocol === 'http:')
  if (!secure || username || password || pathname !== '/') throw new Error('Invalid Quorvane API origin.')
  return origin
}

/** The folder of a smoke test, or empty for an ordinary start. */
export function chooseSmokeDirectory(switchValue: string): string {
  if (!switchValue) return ''
  const folder = path.normalize(switchValue)
  if (!path.isAbsolute(folder) || !folder.startsWith(SMOKE_FOLDERS)) {
    throw new Error('Smoke tests require an isolated temporary directory.')
  }
  return folder
}

/** Earlier installations kept their data in a folder named after the application package. */
export function chooseUserData(paths: { appData: string; userData: string }, smokeDirectory: string): string {
  if (smokeDirectory) return smokeDirectory
  const earlier = path.join(paths.appData, '@quorvane/desktop')
  return existsSync(earlier) ? earlier : paths.userData
}

/** What lies beside the main script, in a package as in a development build. */
export function resolveDesktopAssetPaths(mainScript: string) {
  const beside = (place: string) => fileURLToPath(new URL(place, mainScript))
  return {
    bridgeScript: beside('../preload/bridge.js'),
    videoScript: beside('../pages/video.js'),
    rendererPage: beside('../renderer/index.html'),
    resources: beside('../resources'),
  }
}
export type DesktopAssetPaths = ReturnType<typeof resolveDesktopAssetPaths>
