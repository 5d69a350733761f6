import { existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import path from 'node:path'

/**
 * The browser would offer to keep every key that a service is connected with, readable for whoever has its folder. Of
 * its notice of a download, a window without its toolbar shows a white corner.
 */
export function quietProfile(profile: string): void {
  const folder = path.join(profile, 'Default')
  const file = path.join(folder, 'Preferences')
  try {
    const preferences = existsSync(file) ? JSON.parse(readFileSync(file, 'utf8')) : {}
    if (preferences.credentials_enable_service === false) return
    mkdirSync(folder, { recursive: true, mode: 0o700 })
    // What founders were offered to keep before.
    for (const name of ['Login Data', 'Login Data-journal']) rmSync(path.join(folder, name), { force: true })
    preferences.credentials_enable_service = false
    preferences.download_bubble = { ...preferences.download_bubble, partial_view_enabled: false }
    writeFileSync(file, JSON.stringify(preferences), { mode: 0o600 })
  } catch {
    // The browser makes a damaged file anew, and the next start finds that.
  }
}
