/*
 * Reads icon.png and, on macOS, also sets it as the dock icon; when either fails, it warns and
 * returns undefined instead of throwing.
 */
import { readFile } from 'node:fs/promises'
import path from 'node:path'
import type { SystemShell } from '@quorvane/desktop-platform'

/** The application's icon, or none; the application starts either way. */
export async function initializeDesktopIcon(
  resources: string,
  system: SystemShell,
): Promise<Uint8Array | undefined> {
  const icon = await readFile(path.join(resources, 'icon.png')).catch(() => undefined)
  // Other platforms need only the bytes.
  const usable = icon && (process.platform !== 'darwin' || system.setDockIcon(icon))
  if (usable) return icon
  console.warn('[desktop] Could not load the Quorvane application icon.')
  return undefined
}
