import { closeSync, openSync, readSync, realpathSync } from 'node:fs'
import os from 'node:os'
import path from 'node:path'

/** What a starter script says, or the first bytes of a program; nothing where only starting it is allowed. */
function beginning(file: string): string {
  let opened: number
  try {
    opened = openSync(file, 'r')
  } catch {
    return ''
  }
  const bytes = Buffer.alloc(4096)
  const text = bytes.toString('latin1', 0, readSync(opened, bytes))
  closeSync(opened)
  return text
}

/** The one folder that a browser from a snap or flatpak may always write in. */
function ownFolder(program: string): string | undefined {
  const start = beginning(program)
  // Ubuntu's `chromium-browser` is a script that starts the snap.
  const isSnap = path.basename(realpathSync(program)) === 'snap'
  const snap = isSnap ? path.basename(program) : /\/snap\/bin\/([\w-]+)/.exec(start)?.[1]
  if (snap) return path.join(os.homedir(), 'snap', snap, 'common')
  const flatpak = /\bflatpak run .*?([\w-]+(?:\.[\w-]+){2,})/.exec(start)?.[1]
  return flatpak && path.join(os.homedir(), '.var/app', flatpak)
}

/**
 * Where a browser keeps a profile of ours. Snaps and flatpaks can't reach our data, which lies in a hidden folder: they
 * would take the founder's everyday profile instead, or keep nothing.
 */
export function profilePlace(program: string, userData: string, name: string): string {
  const own = process.platform === 'linux' && ownFolder(program)
  return path.join(own || '', userData, name)
}
